namespace Kestrun.Server;

/// <summary>What happens around a player. The numbers are the client's; each has a record type of its name.</summary>
public enum AoiKind
{
    EntityAdd = 1,
    EntityDel = 2,
    EntityMove = 3,
    EntityRoll = 5,
    EntityDie = 6,
    EntityRevive = 7,
    EntitySkillNew = 10,
    EntityHp = 17,
    TestAoiData = 18,
}

/// <summary>What happens to the player himself.</summary>
public enum PushKind
{
    KickOut = 107,
    PositionRevise = 119,
    TestPushData = 147,
}
