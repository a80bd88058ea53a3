using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// One buff in force. It waits first, if its record says so; then its effects begin, and those with a heartbeat repeat.
/// </summary>
public sealed class BuffInfo(FightData selfData, BuffConfig config, int layer, long creator, EntityMode mode)
{
    private readonly FightData mSelfData = selfData;
    private readonly List<BuffEffect> mEffectList = [];
    private double mStartTime = selfData.scene.now;
    private bool mIsCreate;

    public readonly BuffConfig config = config;

    /// <summary>Who decided on this buff. What the client gave goes when the server takes over.</summary>
    public readonly EntityMode mode = mode;

    /// <summary>Who cast it; 0 for buffs that the client gives.</summary>
    public long creator = creator;

    /// <summary>Whether the fighter was transformed when he got it. Its effects only repeat while that is so.</summary>
    public bool isCosPlay;

    /// <summary>The next loop takes it away.</summary>
    public bool removeState;

    public int buffId => config.id;
    public int layer { get; private set; } = layer;
    public bool isActive { get; private set; }

    /// <summary>Seconds, without the wait.</summary>
    public float duration { get; private set; } = config.duration;

    /// <summary>Seconds since its effects were last built, with the wait.</summary>
    public float passTime => (float)(mSelfData.scene.now - mStartTime);

    private double endTime => mStartTime + config.waitTime + duration;

    /// <summary>Builds the effects of the present layer anew. The buff's time starts again.</summary>
    /// <returns>False when the tables have none for it.</returns>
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
            effect.isOverWithLife = config.isRemovePropertyZero == PropDefine.hp;
            mEffectList.Add(effect);
        }
        SetPassTime(0);
        mIsCreate = true;
        Tell(BuffEvent.ADD, config.beginEffectId);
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
        Tell(BuffEvent.DEL, config.removeEffectId);
    }

    /// <summary>The server's word on a buff that is there already.</summary>
    public void Update(int layer, float duration, float passTime)
    {
        this.layer = Math.Min(layer, config.maxLayer);
        CreateEffect();
        SetTime(duration, passTime);
    }

    /// <summary>Seconds.</summary>
    public void SetTime(float duration, float passTime)
    {
        this.duration = duration;
        SetPassTime(passTime);
    }

    /// <summary>
    /// The client gives the buff once more. One that doesn't stack keeps what is left of its time, on top of all it
    /// had: 10 seconds become 17 after 3, and 29 after another 5.
    /// </summary>
    public void Upgrade()
    {
        if (mode != EntityMode.SINGLE)
            return;
        if (config.overlayType == OverlayType.LAYER)
            layer = Math.Min(layer + 1, config.maxLayer);
        else
            duration += duration - passTime;
        CreateEffect();
    }

    /// <param name="isCosPlay">Whether the fighter is transformed now.</param>
    public void Loop(bool isCosPlay)
    {
        if (removeState)
            return;
        if (!isActive && passTime > config.waitTime)
            StartEffect();
        if (!isActive)
            return;
        // A last heartbeat may have been due between the frame before and its end.
        for (int i = 0; isCosPlay == this.isCosPlay && i < mEffectList.Count; i++)
            mEffectList[i].Loop(endTime);
        if (mSelfData.scene.now < endTime)
            return;
        removeState = true;
        if (mode == EntityMode.SINGLE)
            DestoryEffect();
    }

    /// <summary>Fresh figures of the fighter have come.</summary>
    public void DelayExcute()
    {
        for (int i = 0; i < mEffectList.Count; i++)
            mEffectList[i].DelayExcute();
    }

    public bool IsHaveEffect(int effectType) => mEffectList.Exists(effect => effect.effectType == effectType);

    /// <summary>The last such effect that is at work.</summary>
    public BuffEffect? FindNewest(Predicate<BuffEffect> isMeant) =>
        mIsCreate ? mEffectList.FindLast(effect => effect.isStart && isMeant(effect)) : null;

    /// <summary>This buff keeps those of that type away.</summary>
    public bool CheckDefense(int buffType) => IsAgainst(BuffEffectType.DefBuff, buffType);

    public bool CheckDefenseID(int buffId) => IsAgainst(BuffEffectType.DefBuffID, buffId);

    private bool IsAgainst(int effectType, int value) => mEffectList.Exists(effect =>
        effect.effectType == effectType && int.TryParse(effect.effectValue, out int refused) && refused == value);

    /// <summary>By index: an effect may take away or renew the very buff that it belongs to.</summary>
    private void StartEffect()
    {
        isActive = true;
        for (int i = 0; i < mEffectList.Count; i++)
            mEffectList[i].Start(mStartTime + config.waitTime);
        if (mIsCreate)
            Tell(BuffEvent.Active, config.keepEffectId);
    }

    private void SetPassTime(float seconds) => mStartTime = mSelfData.scene.now - seconds;

    private void Tell(BuffEvent what, int effectId) => mSelfData.buffData.OnCallBack(what, buffId, effectId);
}
