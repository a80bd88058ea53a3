using Engine;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// The buffs of a fighter, at most one of each id. The server owns them and tells of every change, or the client
/// simulates the fighter and goes by the rules of the tables.
/// </summary>
public sealed partial class BuffData() : KxData(DataDefine.Buff, true, false)
{
    /// <summary>In the order in which they came.</summary>
    private readonly List<BuffInfo> mBuffList = [];
    private readonly Dictionary<int, BuffInfo> mBuffDic = [];
    /// <summary>How many effects hold a state, by their type.</summary>
    private readonly Dictionary<int, int> mStateDic = [];
    private FightData mSelfData = null!;
    private EntityMode mMode = EntityMode.NONE;
    private long mLastEnemyID;
    private bool mIsCosPlay;
    private bool mHurtState;

    /// <summary>In the order in which they came.</summary>
    public IReadOnlyList<BuffInfo> buffs => mBuffList;

    public BuffNotifyData notify { get; private set; } = null!;

    /// <summary>The client decides on them.</summary>
    public bool isSingle => mMode == EntityMode.SINGLE;

    public override void OnCreate()
    {
        base.OnCreate();
        mSelfData = (FightData)parent!;
        mMode = mSelfData.GetMode();
        AddData(notify = new BuffNotifyData());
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

    /// <summary>What the client gave goes when the server takes over.</summary>
    public void SetMode(EntityMode mode)
    {
        if (mode == EntityMode.MULT && mMode != mode)
            Mark(buff => buff.mode == EntityMode.SINGLE);
        mMode = mode;
    }

    public void SetEnemy(long id) => mLastEnemyID = id;
    public long GetLastEnemy() => mLastEnemyID;

    /// <summary>The fighter has been hit. Some buffs don't survive that.</summary>
    public void SetHurtState() => mHurtState |= isSingle;

    /// <summary>The fighter is transformed, or himself again.</summary>
    /// <param name="cause">The buff that has brought it about, and isn't taken away for it.</param>
    public void SetCosPlay(bool state, int cause = 0)
    {
        if (isSingle)
            Mark(buff => buff.buffId != cause && (state ? buff.config.isRemoveEnterChange : buff.config.isRemoveQuitChange));
        mIsCosPlay = state;
    }

    /// <param name="layer">0 for any.</param>
    public bool IsHaveBuff(int buffId, int layer) =>
        mBuffDic.TryGetValue(buffId, out BuffInfo? buff) && (layer == 0 || buff.layer == layer);

    public bool IsHaveBuffType(int type) => mBuffList.Exists(buff => buff.config.type == type);

    /// <summary>The fighter is stunned, hidden and so on, by one of <see cref="BuffEffectType"/>.</summary>
    public bool IsHaveEffect(int effectType) => mStateDic.GetValueOrDefault(effectType) > 0;

    public BuffEffect? FindNewest(Predicate<BuffEffect> isMeant)
    {
        for (int i = mBuffList.Count - 1; i >= 0; i--)
            if (mBuffList[i].FindNewest(isMeant) is { } effect)
                return effect;
        return null;
    }

    public void AddState(int effectType) => mStateDic[effectType] = mStateDic.GetValueOrDefault(effectType) + 1;

    public void RemoveState(int effectType)
    {
        if (mStateDic.TryGetValue(effectType, out int count))
            mStateDic[effectType] = Math.Max(0, count - 1);
    }

    /// <summary>By index: an effect may bring about that buffs come and go.</summary>
    public override void Loop()
    {
        base.Loop();
        for (int i = 0; i < mBuffList.Count; i++)
        {
            BuffInfo buff = mBuffList[i];
            buff.Loop(mIsCosPlay);
            if (buff.mode == EntityMode.SINGLE && IsOver(buff))
                buff.removeState = true;
        }
        mHurtState = false;
        for (int i = 0; i < mBuffList.Count;)
        {
            if (mBuffList[i].removeState)
                RemoveBuff(mBuffList[i].buffId);
            else
                i++;
        }
    }

    /// <summary>Fresh figures of the fighter have come, for which effects waited.</summary>
    public void DelayExcute()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            mBuffList[i].DelayExcute();
    }

    public void OnCallBack(BuffEvent what, int buffId, int effectId) => notify.Notify(what, buffId, effectId);

    /// <summary>The entity shows effects again: it hears once more of all buffs that are at work.</summary>
    public void UpdateAllBuffEffect()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            if (mBuffList[i].isActive)
                notify.Notify(BuffEvent.Active, mBuffList[i].buffId, mBuffList[i].config.keepEffectId);
    }

    public void DelAllBuffEffect()
    {
        for (int i = 0; i < mBuffList.Count; i++)
            notify.Notify(BuffEvent.DEL, mBuffList[i].buffId, 0);
    }

    private bool IsOver(BuffInfo buff) => !isSingle || mHurtState && buff.config.isRemoveBeHit || IsUsedUp(buff);

    private bool IsUsedUp(BuffInfo buff)
    {
        string? property = buff.config.isRemovePropertyZero;
        if (string.IsNullOrEmpty(property))
            return false;
        PropData figures = mSelfData.mCurProp;
        if (property != PropDefine.hp)
            return figures.GetFloatProp(property, true) <= 0;
        // Where only a shape has lost its life, all else goes on.
        return figures.GetLongProp(property) <= 0 &&
            (mSelfData.IsDying() || buff.IsHaveEffect(BuffEffectType.CosPlayProp));
    }

    private void Mark(Predicate<BuffInfo> isMeant)
    {
        foreach (BuffInfo buff in mBuffList)
            buff.removeState |= isMeant(buff);
    }
}
