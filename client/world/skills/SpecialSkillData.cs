using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

public enum SkillTriggerType
{
    OnSkillStart = 0,
    OnSkillEnd = 1,
    OnHit = 2,
    OnBeHit = 3,
    OnLoop = 4,
}

/// <summary>
/// The special part of a skill: what the skill does in addition to its motion, while it lasts. The skill's row in the
/// tables contains the name of the subclass.
/// </summary>
public abstract class SpecialSkillData(BaseCoreData coreData, JToken? configData)
    : KxData(DataDefine.SpecialSkill, isAtOnce: true, isUpNotify: false)
{
    protected readonly BaseCoreData mCoreData = coreData;
    protected readonly JToken? mConfigData = configData;
    protected double mLastLoopTime;

    private readonly Dictionary<SkillTriggerType, OnDataNotify> mDicNotify = [];

    /// <summary>
    /// The speed at which the skill moves its user, in metres per second. 0 if the skill doesn't move its user, or
    /// moves it at its normal speed.
    /// </summary>
    public virtual float Speed => 0;

    /// <summary>Returns a number from the skill's row in the tables, or 0 if there is none.</summary>
    protected float GetConfigNumber(int index)
    {
        var values = mConfigData as JArray;
        return JsonHelper.ConvertToFloat(values?.ElementAtOrDefault(index));
    }

    /// <summary>
    /// If the skill moves its user, also sets canMove. The client then sends the user's movement to the server, as it
    /// does for a running hero.
    /// </summary>
    public override void OnCreate()
    {
        base.OnCreate();
        if (GetFighterMovedBySkill() is { } fighter)
            fighter.aoiSkillData.canMove = 1;
    }

    /// <summary>Returns the fighter that the skill moves in this client, or null if it moves none.</summary>
    protected virtual FightData? GetFighterMovedBySkill() => null;

    /// <summary>Adds a handler for a kind of event, unless there is one already.</summary>
    public void RegTrigger(SkillTriggerType type, OnDataNotify handler) => mDicNotify.TryAdd(type, handler);

    public void Trigger(SkillTriggerType type, KxData? data)
    {
        if (mDicNotify.TryGetValue(type, out OnDataNotify? handler))
            handler(data!);
    }
}
