using Engine;

namespace Kestrun.Data;

/// <content>The hero's buffs, as the scripts get them.</content>
public sealed partial class BuffData
{
    private const double ASYN_DELAY = 0.1;
    private const int VALUES = 4;

    private KxListValue? mAysnData;
    private bool needAsyn;
    private double mAsynTime;

    public void SetAsyn()
    {
        needAsyn = true;
        mAsynTime = Time.ExactNow;
    }

    /// <summary>True once after a burst of changes, a moment after the last one.</summary>
    public bool IsNeedAsyn()
    {
        if (!needAsyn || Time.ExactNow - mAsynTime <= ASYN_DELAY)
            return false;
        SetAsyn();
        needAsyn = false;
        return true;
    }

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
