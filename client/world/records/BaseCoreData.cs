using System.Numerics;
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
    public Quaternion rotation;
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

    /// <summary>Reads what the server sent. Its scene must be set before.</summary>
    public virtual void Parse(SpObject data, long entityId) => throw new NotImplementedException();

    /// <summary>Makes another record of the same kind like this one.</summary>
    public virtual void Copy(BaseCoreData? newData) => throw new NotImplementedException();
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
