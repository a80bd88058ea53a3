using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// One thing that a buff does to its fighter. It is executed when the buff begins to work, and again with each
/// heartbeat; what it has done is undone when it goes.
/// </summary>
public abstract class BuffEffect(FightData selfData, BuffLayerEffectConfig config)
{
    protected readonly FightData mSelfData = selfData;
    protected readonly BuffLayerEffectConfig mConfig = config;
    private double mLastTime;
    private bool mIsStart;

    /// <summary>Who cast the buff.</summary>
    public long belongID;

    /// <summary>The buff that it is part of, which stays whatever the effect takes away.</summary>
    public int buffId;

    /// <summary>The buff ends when no life is left.</summary>
    public bool isOverWithLife;

    /// <summary>One of <see cref="BuffEffectType"/>.</summary>
    public int effectType => mConfig.effectType;

    public string effectValue => mConfig.effectValue1 ?? "";

    public bool isStart => mIsStart;

    /// <returns>None for a kind that only the server knows.</returns>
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

    /// <param name="due">From then on its heartbeats count.</param>
    public void Start(double due)
    {
        if (mIsStart)
            return;
        mIsStart = true;
        Excute();
        mLastTime = due;
    }

    /// <summary>An effect whose buff still waited has nothing to undo.</summary>
    public void Uninit()
    {
        if (mIsStart)
            Destroy();
    }

    /// <summary>
    /// Executes the effect again when its heartbeat is due. That keeps time, so that short frames and long ones bring as many.
    /// </summary>
    /// <param name="end">When its buff is over.</param>
    public void Loop(double end)
    {
        double due = mLastTime + mConfig.heartbeat;
        if (!mIsStart || mConfig.heartbeat <= 0 || Math.Min(mSelfData.scene.now, end) <= due)
            return;
        Excute();
        // Those that a pause has left out don't come later.
        mLastTime -= (mLastTime - due) % mConfig.heartbeat;
    }

    /// <summary>Makes up for what had to wait for fresh figures.</summary>
    public virtual void DelayExcute() { }

    public virtual void Excute() => mLastTime = mSelfData.scene.now;

    public virtual void Destroy() { }

    /// <summary>
    /// For what several may want to be different, such as a fighter's shape: the newest one counts. When it goes, the one
    /// before it counts again.
    /// </summary>
    /// <param name="isRival">It wants the same to be different.</param>
    /// <returns>False when there is none left.</returns>
    protected bool LetNewestPrevail(Predicate<BuffEffect> isRival)
    {
        BuffEffect? newest = mSelfData.buffData.FindNewest(isRival);
        newest?.Prevail();
        return newest is not null;
    }

    /// <summary>It is the newest one that is at work.</summary>
    protected virtual void Prevail() { }

    /// <returns>0 for a text that is no number.</returns>
    protected static int ToInt(string? text) =>
        int.TryParse(text, CultureInfo.InvariantCulture, out int number) ? number : 0;

    protected static float ToFloat(string? text) =>
        float.TryParse(text, CultureInfo.InvariantCulture, out float number) ? number : 0;
}
