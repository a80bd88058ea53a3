namespace Kestrun.Data;

/// <content>The hero's buffs, as the scripts get them.</content>
public sealed partial class BuffData
{
    private const int VALUES = 4;

    private KxListValue? mAysnData;
    private PendingChanges mPending = new(0.1);

    public void SetAsyn() => mPending.Add();

    /// <summary>True once after a burst of changes.</summary>
    public bool IsNeedAsyn() => mPending.TakeDue();

    /// <summary>Id, seconds passed, duration and layer of each buff, by place. The list is the node's own.</summary>
    public List<KxKeyValue> GetAysnList()
    {
        mAysnData ??= KxKeyValuePool.GetListValue();
        mAysnData.SetCount(mBuffList.Count, VALUES);
        foreach (BuffInfo buff in mBuffList)
        {
            mAysnData.AddValue(buff.buffId);
            mAysnData.AddValue(buff.passTime);
            mAysnData.AddValue(buff.duration);
            mAysnData.AddValue(buff.layer);
        }
        return mAysnData.GetList();
    }
}
