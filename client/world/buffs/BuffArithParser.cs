namespace Kestrun.Data;

/// <summary>
/// The formulas of buffs. They read what a fighter has by nature, without what other buffs add, and their results are
/// added on top of it.
/// </summary>
/// <param name="isRevert">The fighter loses at the end what he got.</param>
public sealed class BuffArithParser(PropData propData, bool isRevert) : ArithParser
{
    private PropData mPropData = propData;
    private float mPerValue;
    /// <summary>All that was really added: a heartbeat may have brought several results.</summary>
    private float mSum;

    /// <summary>The last result, rounded up.</summary>
    public float value => mPerValue;

    /// <summary>The property that it belongs to.</summary>
    public string key => resultKey;

    public override float GetValue(string word) => mPropData.GetFloatProp(word, false);

    public override void SetValue(string word, float value)
    {
        if (word.Length == 0)
        {
            LogHelper.Error("expression can't find the keyword!!");
            return;
        }
        mPerValue = MathF.Ceiling(value);
    }

    /// <summary>The last result comes on top of what there is.</summary>
    public void Apply() => mSum += Add(mPerValue);

    /// <summary>So much came of a result, which <see cref="Restore"/> takes back.</summary>
    public void Keep(float change) => mSum += change;

    /// <summary>From now on it is about these properties. What the others got is settled first.</summary>
    public void SetProps(PropData props)
    {
        if (mPropData == props)
            return;
        Restore();
        mPropData = props;
    }

    public void Restore()
    {
        if (isRevert && mSum != 0)
            Add(-mSum);
        mPerValue = mSum = 0;
    }

    /// <summary>Nobody dies of it: that is for blows, and for the server's word.</summary>
    private float Add(float change) => mPropData.IsTold(key) ? 0
        : mPropData.AddVar(key, key == PropDefine.hp ? Math.Max(change, 1 - mPropData.GetLongProp(key)) : change);
}
