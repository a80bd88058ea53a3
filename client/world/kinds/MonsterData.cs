namespace Kestrun.Data;

public sealed class MonsterData(BaseCoreData coreData) : FightData(coreData)
{
    /// <summary>Whether death throws it into the air has been decided, and how.</summary>
    public bool isDeathFlyCheck;
    public bool isNeedDeathFly;

    public int initState => ((MonsterCoreData)coreData).initState;
}

public sealed class PetData(BaseCoreData coreData) : FightData(coreData)
{
    /// <summary>The player wants to see pets.</summary>
    public bool isCanShow = true;

    public long belongID => ((PetCoreData)coreData).belongID;
}

/// <summary>A second fighter of a player's, as a pet is, but human.</summary>
public sealed class DeputyData(BaseCoreData coreData) : FightData(coreData);

public sealed class BulletData(BaseCoreData coreData) : FightData(coreData)
{
    public long belongID => ((BulletCoreData)coreData).belongID;
}
