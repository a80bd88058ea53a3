using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// One effect of a buff on its fighter. It is executed when the buff becomes active, and again at each heartbeat (an
/// interval in the tables). <see cref="Destroy"/> undoes it.
/// </summary>
public abstract class BuffEffect(FightData selfData, BuffLayerEffectConfig config)
{
    protected readonly FightData mSelfData = selfData;
    protected readonly BuffLayerEffectConfig mConfig = config;
    /// <summary>The time of the last heartbeat. The next one is due an interval later.</summary>
    private double mLastTime;
    private bool mIsStart;

    /// <summary>The entity that cast the buff.</summary>
    public long belongID;

    /// <summary>The buff that this effect belongs to. An effect that removes buffs doesn't remove this one.</summary>
    public int buffId;

    /// <summary>True if the buff ends when the fighter's health reaches 0.</summary>
    public bool endsAtZeroHp;

    /// <summary>One of <see cref="BuffEffectType"/>.</summary>
    public int effectType => mConfig.effectType;

    public string effectValue => mConfig.effectValue1 ?? "";

    public bool isStart => mIsStart;

    /// <summary>Creates an effect of the class for its type.</summary>
    /// <returns>The effect, or null for types that only the server handles.</returns>
    public static BuffEffect? CreateEffect(FightData selfData, BuffLayerEffectConfig config) => config.effectType switch
    {
        BuffEffectType.PropChange or BuffEffectType.PropChangeRevert => new PropEffect(selfData, config),
        BuffEffectType.RemoveBuff or BuffEffectType.DefBuff or
            BuffEffectType.RemoveBuffID or BuffEffectType.DefBuffID => new DefBuffEffect(selfData, config),
        BuffEffectType.Stun or BuffEffectType.Frozen or BuffEffectType.Hide or BuffEffectType.LockMove or
            BuffEffectType.ForbidSprint or BuffEffectType.Endure or BuffEffectType.Invincible =>
            new TagBuffEffect(selfData, config),
        BuffEffectType.CosPlay or BuffEffectType.CosPlayProp => new CosplayBuffEffect(selfData, config),
        BuffEffectType.SpeedUpCD or BuffEffectType.ClearCD => new SkillCDBuffEffect(selfData, config),
        BuffEffectType.ChangeSkill or BuffEffectType.AddSkillPower or BuffEffectType.AddTypeSkillPower =>
            new SkillBuffEffect(selfData, config),
        _ => null,
    };

    /// <summary>Executes the effect for the first time.</summary>
    /// <param name="due">The time at which the effect was due. Heartbeats are counted from this time.</param>
    public void Start(double due)
    {
        if (mIsStart)
            return;
        mIsStart = true;
        // This sets mLastTime to the current time, so set the right time afterwards.
        Excute();
        mLastTime = due;
    }

    /// <summary>Undoes the effect, unless its buff was still waiting to start.</summary>
    public void Uninit()
    {
        if (mIsStart)
            Destroy();
    }

    /// <summary>
    /// Executes the effect again when its heartbeat is due. Heartbeats have a fixed schedule that doesn't depend on the
    /// frame rate.
    /// </summary>
    /// <param name="end">The time at which the buff ends.</param>
    public void Loop(double end)
    {
        if (!mIsStart || mConfig.heartbeat <= 0)
            return;
        double due = mLastTime + mConfig.heartbeat;
        if (Math.Min(mSelfData.scene.now, end) <= due)
            return;

        // This sets mLastTime to the current time.
        Excute();
        // Set it back to the last heartbeat of the schedule. If a long frame has missed several, they are skipped.
        mLastTime -= (mLastTime - due) % mConfig.heartbeat;
    }

    /// <summary>Executes the effect now if it had to wait for the fighter's current properties from the server.</summary>
    public virtual void DelayExcute() { }

    public virtual void Excute() => mLastTime = mSelfData.scene.now;

    public virtual void Destroy() { }

    /// <summary>
    /// If several effects change the same thing, such as the fighter's model, only the newest one applies. This method
    /// finds and applies it, whenever such an effect starts or ends.
    /// </summary>
    /// <param name="match">Returns true for effects that change the same thing as this one.</param>
    /// <returns>False if no such effect is active any more.</returns>
    protected bool ApplyNewestEffect(Predicate<BuffEffect> match)
    {
        BuffEffect? newest = mSelfData.buffData.FindNewestEffect(match);
        newest?.ApplyOverOlderEffects();
        return newest is not null;
    }

    /// <summary>Applies the effect. Called only for the newest of several effects that change the same thing.</summary>
    protected virtual void ApplyOverOlderEffects() { }

    /// <returns>The number, or 0 if the text isn't a number.</returns>
    protected static int ToInt(string? text) =>
        int.TryParse(text, CultureInfo.InvariantCulture, out int number) ? number : 0;

    protected static float ToFloat(string? text) =>
        float.TryParse(text, CultureInfo.InvariantCulture, out float number) ? number : 0;
}
