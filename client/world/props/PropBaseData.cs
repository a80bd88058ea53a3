using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// One named property. Beside its value it has a variation, which buffs and the like add for a while. Read it through
/// this node where it is read often: its set has to search it by name.
/// </summary>
public sealed class PropBaseData : KxData
{
    private const string UNFIT = "PropData:{0} 's valueType is error,valueType = {1},mValue = {2}";

    public readonly PropValueType valueType = PropValueType.FLOAT;

    /// <summary>A number in ten-thousandths.</summary>
    public readonly bool isNeedFix;

    /// <summary>It has changed since the scripts got it.</summary>
    public bool isNeedAysn;

    /// <summary>Its record for the scripts, made when they first get it.</summary>
    public KxKeyValue? aysnData;

    /// <summary>The property that this one can't exceed.</summary>
    public string maxRelativeKey = "";

    /// <summary>The property that can't exceed this one.</summary>
    public string minRelativeKey = "";

    /// <summary>Every assignment counts as a change, equal ones too.</summary>
    public bool alwaysUpdate;

    /// <summary>The server has told of it.</summary>
    public bool isTold;

    private object? mValue;
    private float mVar;
    private string mStringValue = "";
    private float mFloatValue;
    private int mIntValue;
    private long mLongValue;
    private bool mBoolValue;

    /// <param name="row">Null for one that the table of properties lacks.</param>
    public PropBaseData(string name, PropsTypeConfig? row) : base(name, true, true)
    {
        if (row is null)
        {
            LogHelper.Error("prop must define in  prop_type.txt !!  prop = " + name);
            return;
        }
        valueType = row.secType != 0 ? row.secType : row.type;
        isNeedFix = row.isFix;
    }

    /// <summary>
    /// 5 and 5L are different values: the kind that a value has on arrival decides how it is read.
    /// </summary>
    public object value
    {
        set
        {
            if (value.Equals(mValue) && !alwaysUpdate)
                return;
            mValue = value;
            try
            {
                Store(value);
            }
            catch (Exception e) when (e is InvalidCastException or FormatException or OverflowException)
            {
                LogHelper.Error(string.Format(UNFIT + " error = {3}", name, valueType, value, e.Message));
            }
            Change();
        }
    }

    public float variation
    {
        get => mVar;
        set
        {
            if (mVar == value && !alwaysUpdate)
                return;
            mVar = value;
            Change();
        }
    }

    /// <summary>What the scripts get: numbers with their variation, and never below 0.</summary>
    public object totalValue => valueType switch
    {
        PropValueType.INT => Box(Math.Max(0, GetIntTotal())),
        PropValueType.LONG => Box(mLongValue),
        PropValueType.BOOL => Box(mBoolValue),
        PropValueType.STRING => mStringValue,
        _ when isNeedFix => PropDefine.RealValue(Math.Max(0, GetFloatTotal())),
        _ => Box(Math.Max(0, GetFloatTotal())),
    };

    public int GetIntValue() => mIntValue;
    public float GetFloatValue() => mFloatValue;
    public long GetLongValue() => mLongValue;
    public string GetStringValue() => mStringValue;
    public bool GetBoolValue() => mBoolValue;

    /// <summary>The value with its variation.</summary>
    public int GetIntTotal() => (int)Math.Clamp(mIntValue + (long)mVar, int.MinValue, int.MaxValue);
    public long GetLongTotal() => mLongValue + (long)mVar;
    public float GetFloatTotal() => mFloatValue + mVar;

    public override string ToStr() => $"\t\t{id} : {name} = {mValue ?? "null"}";

    /// <summary>The value's own box serves again, where it holds the same.</summary>
    private object Box<T>(T total) where T : struct =>
        mValue is T assigned && EqualityComparer<T>.Default.Equals(assigned, total) ? mValue : total;

    private void Change()
    {
        isNeedAysn = true;
        DirtyData();
    }

    private void Store(object value)
    {
        switch (valueType)
        {
            case PropValueType.STRING:
                mStringValue = Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
                break;
            case PropValueType.BOOL:
                mBoolValue = (bool)value;
                break;
            case PropValueType.LONG:
                Store(Convert.ToInt64(value, CultureInfo.InvariantCulture));
                break;
            default:
                StoreNumber(value);
                break;
        }
    }

    private void StoreNumber(object value)
    {
        switch (value)
        {
            case float number:
                mFloatValue = number;
                mIntValue = (int)number;
                mLongValue = (long)number;
                break;
            case int number:
                Store(number);
                break;
            case long number:
                Store(number);
                break;
            case string text:
                StoreText(text);
                break;
            default:
                LogHelper.Error(string.Format(UNFIT, name, valueType, value));
                break;
        }
    }

    private void StoreText(string text)
    {
        mStringValue = text;
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int whole))
            Store(whole);
        else if (float.TryParse(text, CultureInfo.InvariantCulture, out float number))
            StoreNumber(number);
        else
        {
            Store(0);
            LogHelper.Error(string.Format(UNFIT, name, valueType, text));
        }
    }

    /// <summary>All forms of a number change together, so it doesn't matter in which one somebody reads it.</summary>
    private void Store(long number)
    {
        mLongValue = number;
        mIntValue = (int)Math.Clamp(number, int.MinValue, int.MaxValue);
        mFloatValue = number;
    }
}
