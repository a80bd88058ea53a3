namespace Kestrun.Data;

/// <content>The hero's buffs in the form that scripts receive.</content>
public sealed partial class BuffData
{
    private const int VALUES_PER_BUFF = 4;

    private KxListValue? mAysnData;
    private PendingChanges mPending = new(delay: 0.1);

    /// <summary>Records that the scripts need the latest changes.</summary>
    public void SetAsyn() => mPending.MarkPending();

    /// <summary>
    /// Returns true if the scripts need the latest changes now. After that it returns false until a buff changes again.
    /// </summary>
    public bool IsNeedAsyn() => mPending.TryConsume();

    /// <summary>
    /// Returns four values for each buff: ID, elapsed seconds, duration and layer. The list belongs to this node and is
    /// reused.
    /// </summary>
    public List<KxKeyValue> GetAysnList()
    {
        mAysnData ??= KxKeyValuePool.GetListValue();
        mAysnData.SetCount(mBuffList.Count, VALUES_PER_BUFF);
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
