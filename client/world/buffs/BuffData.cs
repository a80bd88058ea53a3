using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// The buffs of a fighter, at most one with each ID. If the server controls the fighter, it sends every change of the
/// buffs. Otherwise the client applies the rules in the tables.
/// </summary>
public sealed partial class BuffData() : KxData(DataDefine.Buff, isAtOnce: true, isUpNotify: false)
{
    /// <summary>The fighter's buffs, in the order in which they were added.</summary>
    private readonly List<BuffInfo> mBuffList = [];
    private readonly Dictionary<int, BuffInfo> mBuffDic = [];
    /// <summary>
    /// The number of active effects that cause each state, such as stunned or hidden. The key is one of
    /// <see cref="BuffEffectType"/>.
    /// </summary>
    private readonly Dictionary<int, int> mStateDic = [];
    private FightData mSelfData = null!;
    private EntityMode mMode = EntityMode.NONE;
    private long mLastEnemyID;
    private bool mIsCosPlay;
    /// <summary>True if the fighter was hit since the last loop.</summary>
    private bool mHurtState;

    /// <summary>The fighter's buffs, in the order in which they were added.</summary>
    public IReadOnlyList<BuffInfo> buffs => mBuffList;

    public BuffNotifyData notify { get; private set; } = null!;

    /// <summary>True if the client controls the buffs.</summary>
    public bool isSingle => mMode == EntityMode.SINGLE;

    public override void OnCreate()
    {
        base.OnCreate();
        mSelfData = (FightData)parent!;
        mMode = mSelfData.GetMode();
        notify = new BuffNotifyData();
        AddData(notify);
        SetAsyn();
    }

    public override void Destroy()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            mBuffList[i].DestoryEffect();
        mBuffList.Clear();
        mBuffDic.Clear();
        mAysnData?.Destory();
        mAysnData = null;
        base.Destroy();
    }

    /// <summary>
    /// Sets whether the server or the client controls the buffs. When the server takes over, the buffs that the client
    /// has added are removed.
    /// </summary>
    public void SetMode(EntityMode mode)
    {
        if (mode == EntityMode.MULT && mMode != mode)
            MarkForRemoval(buff => buff.mode == EntityMode.SINGLE);
        mMode = mode;
    }

    public void SetEnemy(long id) => mLastEnemyID = id;
    public long GetLastEnemy() => mLastEnemyID;

    /// <summary>Records that the fighter was hit. The next loop removes the buffs that end with a hit.</summary>
    public void SetHurtState()
    {
        if (isSingle)
            mHurtState = true;
    }

    /// <summary>
    /// Records whether the fighter is transformed. The next loop removes the buffs that end with this change.
    /// </summary>
    /// <param name="cause">The buff that causes the change. It isn't removed.</param>
    public void SetCosPlay(bool state, int cause = 0)
    {
        if (isSingle)
            MarkForRemoval(buff => buff.buffId != cause &&
                (state ? buff.config.isRemoveEnterChange : buff.config.isRemoveQuitChange));
        mIsCosPlay = state;
    }

    /// <summary>Returns whether the fighter has a buff.</summary>
    /// <param name="layer">The layer that the buff must have, or 0 for any layer.</param>
    public bool IsHaveBuff(int buffId, int layer) =>
        mBuffDic.TryGetValue(buffId, out BuffInfo? buff) && (layer == 0 || buff.layer == layer);

    public bool IsHaveBuffType(int type) => mBuffList.Exists(buff => buff.config.type == type);

    /// <summary>Returns whether a buff has put the fighter into a state, such as stunned or hidden.</summary>
    /// <param name="effectType">One of <see cref="BuffEffectType"/>.</param>
    public bool IsHaveEffect(int effectType) => mStateDic.GetValueOrDefault(effectType) > 0;

    /// <summary>Returns the newest active effect that matches, or null. The newest buff is searched first.</summary>
    public BuffEffect? FindNewestEffect(Predicate<BuffEffect> match)
    {
        for (int i = mBuffList.Count - 1; i >= 0; i--)
        {
            BuffEffect? effect = mBuffList[i].FindNewestEffect(match);
            if (effect is not null)
                return effect;
        }
        return null;
    }

    public void AddState(int effectType) => mStateDic[effectType] = mStateDic.GetValueOrDefault(effectType) + 1;

    public void RemoveState(int effectType)
    {
        if (mStateDic.TryGetValue(effectType, out int count))
            mStateDic[effectType] = Math.Max(0, count - 1);
    }

    /// <summary>
    /// Updates all buffs and removes those that have ended. Loops by index, because effects may add and remove buffs.
    /// </summary>
    public override void Loop()
    {
        base.Loop();
        for (int i = 0; i < mBuffList.Count; i++)
        {
            BuffInfo buff = mBuffList[i];
            buff.Loop(mIsCosPlay);
            // Only buffs that the client has added can end early. The server itself removes those that it has added.
            if (buff.mode == EntityMode.SINGLE && MustEndEarly(buff))
                buff.removeState = true;
        }
        // MustEndEarly has handled the hits since the last loop.
        mHurtState = false;
        for (int i = 0; i < mBuffList.Count;)
        {
            if (mBuffList[i].removeState)
                RemoveBuff(mBuffList[i].buffId);
            else
                i++;
        }
    }

    /// <summary>Executes the effects that were waiting for the fighter's current properties from the server.</summary>
    public void DelayExcute()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            mBuffList[i].DelayExcute();
    }

    public void OnCallBack(BuffEvent type, int buffId, int effectId) => notify.Notify(type, buffId, effectId);

    /// <summary>
    /// Notifies the entity of all active buffs again, so that it can restore their visual effects, for example on a new
    /// model.
    /// </summary>
    public void UpdateAllBuffEffect()
    {
        for (int i = 0; i < mBuffList.Count; i++)
        {
            BuffInfo buff = mBuffList[i];
            if (buff.isActive)
                notify.Notify(BuffEvent.Active, buff.buffId, buff.config.keepEffectId);
        }
    }

    /// <summary>Notifies the entity that it must remove the visual effects of all buffs. The buffs themselves stay.</summary>
    public void DelAllBuffEffect()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            notify.Notify(BuffEvent.DEL, mBuffList[i].buffId, 0);
    }

    /// <summary>Returns whether a buff that the client has added must end before its time.</summary>
    private bool MustEndEarly(BuffInfo buff)
    {
        // When the server takes over the fighter, all buffs end that the client has added.
        bool isControlledByServer = !isSingle;
        bool isEndedByHit = mHurtState && buff.config.isRemoveBeHit;
        return isControlledByServer || isEndedByHit || IsPropertyUsedUp(buff);
    }

    /// <summary>Returns whether a buff ends because a property that it depends on has reached 0.</summary>
    private bool IsPropertyUsedUp(BuffInfo buff)
    {
        string? property = buff.config.isRemovePropertyZero;
        if (string.IsNullOrEmpty(property))
            return false;
        PropData props = mSelfData.mCurProp;
        if (property != PropDefine.hp)
            return props.GetFloatProp(property, withVariation: true) <= 0;
        // If only the health of a transformation is used up, just the transformation ends. The fighter's other buffs
        // continue.
        return props.GetLongProp(property) <= 0 &&
            (mSelfData.IsOutOfHealth() || buff.IsHaveEffect(BuffEffectType.CosPlayProp));
    }

    /// <summary>Makes the next loop remove all buffs that match.</summary>
    private void MarkForRemoval(Predicate<BuffInfo> match)
    {
        foreach (BuffInfo buff in mBuffList)
        {
            if (match(buff))
                buff.removeState = true;
        }
    }
}
