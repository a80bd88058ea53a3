using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// What an entity is, where it stands and who drives it. It is there before the entity: the server sends it, or somebody
/// makes it here, and the entity's whole tree is then built around it.
/// </summary>
public class BaseCoreData() : KxData(DataDefine.Core, true, false)
{
    public EntityMode mode = EntityMode.MULT;
    /// <summary>What it wears.</summary>
    public int[]? magicalList;
    /// <summary>One of the constants of <see cref="EntityType"/>.</summary>
    public int etype;
    public long configID;
    /// <summary>The row of the level that placed it, if one did.</summary>
    public BaseDistributeConfig? config;
    public string? nickName;
    public int prof;
    public int level;
    public Quaternion rotation = Quaternion.Identity;
    public DistData distData;

    /// <summary>The buffs that it came with, until the entity takes them over.</summary>
    public List<Buff>? buffList;
    public bool isInitBuff;

    /// <summary>The item of a loot that the scripts made.</summary>
    public int itemId;
    public long itemNum;

    public readonly PosData posData = new();
    public readonly ForwardData forwardData = new();
    public readonly HitBoxData attackBox = new();
    public readonly BeHitBoxData behitBox = new();

    public Vector3 position
    {
        get => posData.GetPos();
        set => posData.SetPos(value);
    }

    public Vector3 forward
    {
        get => forwardData.GetPos();
        set => forwardData.SetPos(value);
    }

    /// <returns>An empty record for an entity of a type; none where the type has no kind of record to itself.</returns>
    public static BaseCoreData? ForType(int etype) => etype switch
    {
        EntityType.Player => new PlayerCoreData(),
        EntityType.Monster => new MonsterCoreData(),
        EntityType.Bullet => new BulletCoreData(),
        EntityType.Doodad => new DoodadCoreData(),
        EntityType.Drop => new DropCoreData(),
        EntityType.Npc => new NpcCoreData(),
        EntityType.Plant => new PlantCoreData(),
        EntityType.Pet => new PetCoreData(),
        EntityType.Deputy => new DeputyCoreData(),
        EntityType.Loot => new LootCoreData(),
        _ => null,
    };

    /// <summary>The client simulates it.</summary>
    public bool IsSingleMode() => !GlobalConstant.IS_NETWORK || mode == EntityMode.SINGLE;

    public override void OnCreate()
    {
        base.OnCreate();
        AddData(posData);
        AddData(forwardData);
        AddData(attackBox);
        AddData(behitBox);
    }

    /// <summary>
    /// Reads what the server sent; a member that is missing or of another kind is an error. The scene must be set before.
    /// </summary>
    public virtual void Parse(SpObject data, long entityId)
    {
        id = entityId;
        etype = data.Need("etype").AsInt();
        configID = data.Need("objId").AsLong();
        nickName = data.Need("name").AsString();
        prof = data.Need("prof").AsInt();
        level = data.Need("level").AsInt();
        position = ProtoHelper.ToVector3(data, "posx", "posy", "posz");
        Face(ProtoHelper.ToVector3(data, "forwardx", "forwardy", "forwardz"));
        foreach (SpObject buff in ProtoHelper.ToRecords(data["buffs"]))
            (buffList ??= []).Add(Buff.Parse(buff));
    }

    /// <summary>
    /// Makes another record like this one, but for what is between its entity and the server. One of another kind stays
    /// as it is.
    /// </summary>
    public virtual void Copy(BaseCoreData? newData)
    {
        if (newData is null)
            return;
        newData.etype = etype;
        newData.configID = configID;
        newData.nickName = nickName;
        newData.prof = prof;
        newData.level = level;
        newData.position = position;
        newData.forward = forward;
        newData.rotation = rotation;
    }

    /// <summary>Without a direction it stays turned as it is.</summary>
    public void Face(Vector3 direction)
    {
        forward = direction;
        if (forward != default)
            rotation = Angles.Look(forward, Vector3.UnitY);
    }

    /// <summary>Reads a further record that came as text, unless it is missing or damaged.</summary>
    /// <param name="type">The name of its type in the schemas.</param>
    protected static void ParseText(SpObject? text, string type, Action<SpObject> parse)
    {
        if (text?.AsString() is not { Length: > 0 } message || ProtoHelper.DecodeMsg(message, type) is not { } record)
            return;
        try
        {
            parse(record);
        }
        finally
        {
            record.DestroyObj();
        }
    }

    /// <summary>Properties by name; none without a table of them.</summary>
    protected static Dictionary<string, object?>? ToProps(SpObject? attributes)
    {
        if (attributes?.AsTable() is not { } table)
            return null;
        Dictionary<string, object?> props = [];
        ProtoHelper.Convert2PropDic(table, ref props);
        return props;
    }
}

/// <summary>What a level adds to those whom it places.</summary>
public record struct DistData
{
    public int distId;
    public int distIndex;
    public Vector3 bornPos;
    public int groupId;
    public int pathId;
    public int sceneId;
    public bool isToSpawnPos;
    public Vector3 toPos;
    public int storyId;
    public int jumpId;
}
