namespace Kestrun.Data;

/// <summary>A player. Other players may be his friends, his guild's, or fair game.</summary>
public class PlayerData(BaseCoreData coreData) : FightData(coreData)
{
    /// <summary>On a mount.</summary>
    public bool isRide;

    private readonly List<long> mFightBackList = [];
    private readonly List<long> mBeFightBackList = [];

    /// <summary>The property "isPhase": the player is in a phase of the scene that others don't see.</summary>
    public PropBaseData phaseData { get; private set; } = null!;

    /// <summary>This player may strike back at that one, whatever peace they keep.</summary>
    public void AddFightBack(long id) => AddOnce(mFightBackList, id);
    public void RemoveFightBack(long id) => mFightBackList.Remove(id);
    /// <summary>That player may strike back at this one.</summary>
    public void AddBeFightBack(long id) => AddOnce(mBeFightBackList, id);
    public void RemoveBeFightBack(long id) => mBeFightBackList.Remove(id);

    /// <summary>Himself, or somebody of the same team.</summary>
    public bool IsTeamMember(EntityData? other)
    {
        if (other is null || other == this)
            return other is not null;
        long team = coreProp.GetLongProp(PropDefine.teamId);
        return team != 0 && other.coreProp.GetLongProp(PropDefine.teamId) == team;
    }

    public List<FightData> GetAroundTeam(float distance) => throw new NotImplementedException();
    public List<PosData> GetAroundTeam() => throw new NotImplementedException();

    private static void AddOnce(List<long> ids, long id)
    {
        if (!ids.Contains(id))
            ids.Add(id);
    }
}
