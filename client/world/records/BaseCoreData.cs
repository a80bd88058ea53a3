using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// The core data of an entity: its type, its position and what controls it. It exists before the entity. The server
/// sends it, or the client creates it, and the rest of the data tree is built around it.
/// </summary>
public class BaseCoreData() : KxData(DataDefine.Core, isAtOnce: true, isUpNotify: false)
{
    public EntityMode mode = EntityMode.MULT;
    /// <summary>The IDs of the items that the entity wears.</summary>
    public int[]? magicalList;
    /// <summary>One of the constants of <see cref="EntityType"/>.</summary>
    public int etype;
    public long configID;
    /// <summary>The row in the tables that places this entity in its level, or null.</summary>
    public BaseDistributeConfig? config;
    public string? nickName;
    public int prof;
    public int level;
    public Quaternion rotation = Quaternion.Identity;
    public DistData distData;

    /// <summary>The buffs that the entity already had when the server sent it. The list is cleared when they start.</summary>
    public List<Buff>? buffList;
    /// <summary>True once the buffs in <see cref="buffList"/> have started.</summary>
    public bool isInitBuff;

    /// <summary>The ID of the item that a piece of loot contains.</summary>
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

    /// <summary>Creates the core data for a type of entity.</summary>
    /// <returns>The empty core data, or null if the type has no class of its own.</returns>
    public static BaseCoreData? CreateForType(int etype) => etype switch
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

    /// <summary>Returns whether the client simulates the entity.</summary>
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
    /// Reads the data that the server sent. Throws an exception if a member is missing or has the wrong type. The scene
    /// must be set first.
    /// </summary>
    public virtual void Parse(SpObject data, long entityId)
    {
        id = entityId;
        etype = data.GetRequired("etype").AsInt();
        configID = data.GetRequired("objId").AsLong();
        nickName = data.GetRequired("name").AsString();
        prof = data.GetRequired("prof").AsInt();
        level = data.GetRequired("level").AsInt();
        position = ProtoHelper.ToVector3(data, "posx", "posy", "posz");
        FaceDirection(ProtoHelper.ToVector3(data, "forwardx", "forwardy", "forwardz"));
        foreach (SpObject buff in ProtoHelper.ToRecords(data["buffs"]))
            (buffList ??= []).Add(Buff.Parse(buff));
    }

    /// <summary>
    /// Copies this data to another object (<paramref name="newData"/>), except what belongs to one entity only, such as
    /// the ID. Does nothing if the other object has another type.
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

    /// <summary>Turns the entity in a direction. If the direction is zero, the entity keeps its rotation.</summary>
    public void FaceDirection(Vector3 direction)
    {
        forward = direction;
        if (forward != default)
            rotation = Angles.LookRotation(forward, Vector3.UnitY);
    }

    /// <summary>
    /// Reads a record that is stored as text inside another record. Does nothing if the text is missing or damaged.
    /// </summary>
    /// <param name="type">The name of the record's type in the schemas.</param>
    protected static void ParseText(SpObject? text, string type, Action<SpObject> parse)
    {
        string? message = text?.AsString();
        if (string.IsNullOrEmpty(message))
            return;
        SpObject? record = ProtoHelper.DecodeMsg(message, type);
        if (record is null)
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

    /// <summary>Converts a table of properties. Returns null if there is none.</summary>
    protected static Dictionary<string, object?>? ToProps(SpObject? attributes)
    {
        if (attributes?.AsTable() is not { } table)
            return null;
        Dictionary<string, object?> props = [];
        ProtoHelper.Convert2PropDic(table, ref props);
        return props;
    }
}

/// <summary>The values that a level defines for an entity that it places.</summary>
public record struct DistData
{
    /// <summary>The ID of the entity in the level's file.</summary>
    public int distId;
    /// <summary>The number of the teleporter's target, from 1. A teleporter can have several targets.</summary>
    public int distIndex;
    public Vector3 bornPos;
    public int groupId;
    /// <summary>The path on which the entity patrols.</summary>
    public int pathId;
    /// <summary>The level that the teleporter leads to. Despite the name, it isn't a scene in the tables.</summary>
    public int sceneId;
    /// <summary>
    /// True if the teleporter leads to the start position of that level. False if it leads to <see cref="toPos"/>.
    /// </summary>
    public bool isToSpawnPos;
    public Vector3 toPos;
    /// <summary>The story that belongs to the teleporter's target, or 0.</summary>
    public int storyId;
    public int jumpId;
}
