namespace Kestrun.Data;

/// <summary>
/// Evaluates the formula of a buff and adds the result to a property. The formula reads the fighter's properties
/// without the variations that other buffs add.
/// </summary>
/// <param name="isRevert">True if the change is undone when the buff ends.</param>
public sealed class BuffArithParser(PropData propData, bool isRevert) : ArithParser
{
    private PropData mPropData = propData;
    private float mPerValue;
    /// <summary>The sum of all changes so far. A buff that repeats its effect makes several changes.</summary>
    private float mSum;

    /// <summary>The last result of the formula, rounded up.</summary>
    public float value => mPerValue;

    /// <summary>The name of the property that the formula changes.</summary>
    public string key => resultKey;

    public override float GetValue(string word) => mPropData.GetFloatProp(word, withVariation: false);

    public override void SetValue(string word, float value)
    {
        if (word.Length == 0)
        {
            LogHelper.Error("expression can't find the keyword!!");
            return;
        }
        mPerValue = MathF.Ceiling(value);
    }

    /// <summary>Adds the last result of the formula to the property.</summary>
    public void ApplyResult() => mSum += AddToProperty(mPerValue);

    /// <summary>Records a change that the caller has made itself, so that <see cref="Restore"/> can undo it.</summary>
    public void RecordChange(float change) => mSum += change;

    /// <summary>
    /// Makes the formula use another set of properties, for example that of a transformation. First undoes temporary
    /// changes to the old set.
    /// </summary>
    public void SwitchProps(PropData props)
    {
        if (mPropData == props)
            return;
        Restore();
        mPropData = props;
    }

    public void Restore()
    {
        if (isRevert && mSum != 0)
            AddToProperty(-mSum);
        mPerValue = mSum = 0;
    }

    /// <summary>
    /// Adds a value to the property that the formula changes, and returns the actual change. Leaves properties alone
    /// that the server sends. Never reduces the health below 1, because only hits and the server can kill a fighter.
    /// </summary>
    private float AddToProperty(float change)
    {
        if (mPropData.IsSetByServer(key))
            return 0;
        if (key == PropDefine.hp)
            change = Math.Max(change, 1 - mPropData.GetLongProp(key));
        return mPropData.AddVar(key, change);
    }
}
