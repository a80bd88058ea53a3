using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// A buff that a fighter has. Its effects start after the wait time in the tables. Effects with a heartbeat, which is
/// an interval in the tables, are executed repeatedly.
/// </summary>
public sealed class BuffInfo(FightData selfData, BuffConfig config, int layer, long creator, EntityMode mode)
{
    private readonly FightData mSelfData = selfData;
    private readonly List<BuffEffect> mEffectList = [];
    private double mStartTime = selfData.scene.now;
    /// <summary>True while the buff has effects. They may still wait for their start.</summary>
    private bool mIsCreate;

    public readonly BuffConfig config = config;

    /// <summary>
    /// Whether the client or the server added this buff. The client's buffs are removed when the server takes over.
    /// </summary>
    public readonly EntityMode mode = mode;

    /// <summary>The entity that cast the buff, or 0 for buffs that the client adds.</summary>
    public long creator = creator;

    /// <summary>
    /// True if the fighter was transformed when it got the buff. Such a buff repeats its effects only during a
    /// transformation. All other buffs repeat them only without one.
    /// </summary>
    public bool isCosPlay;

    /// <summary>True if the next loop removes the buff.</summary>
    public bool removeState;

    public int buffId => config.id;
    public int layer { get; private set; } = layer;
    public bool isActive { get; private set; }

    /// <summary>The duration in seconds, without the wait time before the effects start.</summary>
    public float duration { get; private set; } = config.duration;

    /// <summary>Seconds since the buff was added or renewed, including the wait time.</summary>
    public float passTime => (float)(mSelfData.scene.now - mStartTime);

    private double endTime => mStartTime + config.waitTime + duration;

    /// <summary>Replaces the buff's effects by those of the current layer and restarts the buff's time.</summary>
    /// <returns>False if the tables have no effects for this buff.</returns>
    public bool CreateEffect()
    {
        removeState = false;
        DestoryEffect();
        int effectId = config.buffEffectId;
        if (mSelfData.scene.GetRow<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, effectId) is not { } row)
        {
            LogHelper.Error($"buff: can't find config in buff_effect.txt !! buffEffectId = {effectId} ");
            return false;
        }
        if (row.GetLayerConfig(layer) is not { } entries)
        {
            LogHelper.Error($"buff: can't find config in buff_effect.txt !! buffEffectId = {effectId} layer = {layer}");
            return false;
        }

        foreach (BuffLayerEffectConfig entry in entries)
        {
            if (BuffEffect.CreateEffect(mSelfData, entry) is not { } effect)
                continue;
            effect.belongID = creator;
            effect.buffId = buffId;
            effect.endsAtZeroHp = config.isRemovePropertyZero == PropDefine.hp;
            mEffectList.Add(effect);
        }
        SetPassTime(0);
        mIsCreate = true;
        Notify(BuffEvent.ADD, config.beginEffectId);
        if (config.waitTime == 0)
            StartEffect();
        return true;
    }

    public void DestoryEffect()
    {
        if (!mIsCreate)
            return;
        mIsCreate = isActive = false;
        for (int i = 0; i < mEffectList.Count; i++)
            mEffectList[i].Uninit();
        mEffectList.Clear();
        Notify(BuffEvent.DEL, config.removeEffectId);
    }

    /// <summary>Applies new values from the server to a buff that the fighter already has. Times are in seconds.</summary>
    public void Update(int layer, float duration, float passTime)
    {
        this.layer = Math.Min(layer, config.maxLayer);
        CreateEffect();
        SetTime(duration, passTime);
    }

    /// <summary>Sets the duration and the elapsed time, in seconds.</summary>
    public void SetTime(float duration, float passTime)
    {
        this.duration = duration;
        SetPassTime(passTime);
    }

    /// <summary>
    /// Called when the client adds a buff that the fighter already has. A buff that stacks gets another layer. For any
    /// other buff, the remaining time is added to the duration, and the time starts again: a buff of 10 seconds that is
    /// added again after 3 seconds lasts another 17 seconds.
    /// </summary>
    public void Upgrade()
    {
        // If the server has added the buff, it also sends the buff's new values.
        if (mode != EntityMode.SINGLE)
            return;
        if (config.overlayType == OverlayType.LAYER)
            layer = Math.Min(layer + 1, config.maxLayer);
        else
        {
            // The time starts again below. The buff then lasts its full duration plus the time that still remained.
            float remainingTime = duration - passTime;
            duration += remainingTime;
        }
        // This also starts the time again.
        CreateEffect();
    }

    /// <summary>Starts the effects after the wait time, repeats them, and ends the buff when its time is over.</summary>
    /// <param name="isTransformed">True if the fighter is transformed now.</param>
    public void Loop(bool isTransformed)
    {
        if (removeState)
            return;
        if (!isActive && passTime > config.waitTime)
            StartEffect();
        if (!isActive)
            return;
        // Update the effects before the buff ends, because their last heartbeat may have been due since the previous
        // frame.
        for (int i = 0; i < mEffectList.Count; i++)
        {
            // A buff that began during a transformation (isCosPlay) repeats its effects only during one, and any other buff
            // only without one. Check this before each effect, because an effect may add its own buff again, which sets
            // isCosPlay.
            if (isTransformed != isCosPlay)
                break;
            mEffectList[i].Loop(endTime);
        }
        if (mSelfData.scene.now < endTime)
            return;
        removeState = true;
        if (mode == EntityMode.SINGLE)
            DestoryEffect();
    }

    /// <summary>Executes the effects that were waiting for the fighter's current properties from the server.</summary>
    public void DelayExcute()
    {
        for (int i = 0; i < mEffectList.Count; i++)
            mEffectList[i].DelayExcute();
    }

    public bool IsHaveEffect(int effectType) => mEffectList.Exists(effect => effect.effectType == effectType);

    /// <summary>Returns the newest active effect that matches, or null.</summary>
    public BuffEffect? FindNewestEffect(Predicate<BuffEffect> match) =>
        mIsCreate ? mEffectList.FindLast(effect => effect.isStart && match(effect)) : null;

    /// <summary>Returns whether this buff prevents buffs of a type.</summary>
    public bool CheckDefense(int buffType) => HasDefenseEffect(BuffEffectType.DefBuff, buffType);

    /// <summary>Returns whether this buff prevents another one.</summary>
    public bool CheckDefenseID(int buffId) => HasDefenseEffect(BuffEffectType.DefBuffID, buffId);

    /// <param name="value">The type or the ID of the buff that the effect must prevent.</param>
    private bool HasDefenseEffect(int effectType, int value) => mEffectList.Exists(effect =>
        effect.effectType == effectType && int.TryParse(effect.effectValue, out int prevented) && prevented == value);

    /// <summary>Starts the effects. Loops by index, because an effect may remove or restart its own buff.</summary>
    private void StartEffect()
    {
        isActive = true;
        for (int i = 0; i < mEffectList.Count; i++)
            mEffectList[i].Start(mStartTime + config.waitTime);
        // If an effect has ended this buff, the entity must not show it any more.
        if (mIsCreate)
            Notify(BuffEvent.Active, config.keepEffectId);
    }

    private void SetPassTime(float seconds) => mStartTime = mSelfData.scene.now - seconds;

    private void Notify(BuffEvent type, int effectId) => mSelfData.buffData.OnCallBack(type, buffId, effectId);
}
