using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// A property of an entity: a value and a variation, which buffs add for a while. Code that reads a property often
/// should keep this object, because <see cref="PropData"/> has to search it by name.
/// </summary>
public sealed class PropBaseData : KxData
{
    private const string TYPE_ERROR = "PropData:{0} 's valueType is error,valueType = {1},mValue = {2}";

    public readonly PropValueType valueType = PropValueType.FLOAT;

    /// <summary>True if the value is stored in ten-thousandths.</summary>
    public readonly bool isNeedFix;

    /// <summary>True if the property has changed since the scripts received it.</summary>
    public bool isNeedAysn;

    /// <summary>The record that scripts receive. It is created when they receive it for the first time.</summary>
    public KxKeyValue? aysnData;

    /// <summary>The name of the property that limits this one.</summary>
    public string maxRelativeKey = "";

    /// <summary>The name of the property that this one limits.</summary>
    public string minRelativeKey = "";

    /// <summary>True if every assignment counts as a change, even of the same value.</summary>
    public bool alwaysUpdate;

    /// <summary>True once the server has sent this property.</summary>
    public bool isSetByServer;

    private object? mValue;
    private float mVar;
    private string mStringValue = "";
    private float mFloatValue;
    private int mIntValue;
    private long mLongValue;
    private bool mBoolValue;

    /// <param name="row">The property's row in the tables, or null if it is missing there.</param>
    public PropBaseData(string name, PropsTypeConfig? row) : base(name, isAtOnce: true, isUpNotify: true)
    {
        if (row is null)
        {
            LogHelper.Error("prop must define in  prop_type.txt !!  prop = " + name);
            return;
        }
        valueType = row.secType != 0 ? row.secType : row.type;
        isNeedFix = row.isFix;
    }

    /// <summary>Sets the value. The same number in another type, such as 5 and 5L, counts as a change.</summary>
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
                LogHelper.Error(string.Format(TYPE_ERROR + " error = {3}", name, valueType, value, e.Message));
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

    /// <summary>
    /// The value that scripts receive. A number of type LONG is the value without the variation. Any other number
    /// includes the variation, and is at least 0.
    /// </summary>
    public object totalValue => valueType switch
    {
        PropValueType.INT => Box(Math.Max(0, GetIntWithVariation())),
        PropValueType.LONG => Box(mLongValue),
        PropValueType.BOOL => Box(mBoolValue),
        PropValueType.STRING => mStringValue,
        _ when isNeedFix => PropDefine.RealValue(Math.Max(0, GetFloatWithVariation())),
        _ => Box(Math.Max(0, GetFloatWithVariation())),
    };

    public int GetIntValue() => mIntValue;
    public float GetFloatValue() => mFloatValue;
    public long GetLongValue() => mLongValue;
    public string GetStringValue() => mStringValue;
    public bool GetBoolValue() => mBoolValue;

    /// <summary>Returns the value plus the variation.</summary>
    public int GetIntWithVariation() => (int)Math.Clamp(mIntValue + (long)mVar, int.MinValue, int.MaxValue);
    public long GetLongWithVariation() => mLongValue + (long)mVar;
    public float GetFloatWithVariation() => mFloatValue + mVar;

    public override string ToStr() => $"\t\t{id} : {name} = {mValue ?? "null"}";

    /// <summary>
    /// Boxes a number. Returns the object that was assigned to the property if it has the same value, to avoid a new
    /// object.
    /// </summary>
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
                StoreWholeNumber(Convert.ToInt64(value, CultureInfo.InvariantCulture));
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
                StoreWholeNumber(number);
                break;
            case long number:
                StoreWholeNumber(number);
                break;
            case string text:
                StoreText(text);
                break;
            default:
                LogHelper.Error(string.Format(TYPE_ERROR, name, valueType, value));
                break;
        }
    }

    private void StoreText(string text)
    {
        mStringValue = text;
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int whole))
            StoreWholeNumber(whole);
        else if (float.TryParse(text, CultureInfo.InvariantCulture, out float number))
            StoreNumber(number);
        else
        {
            StoreWholeNumber(0);
            LogHelper.Error(string.Format(TYPE_ERROR, name, valueType, text));
        }
    }

    /// <summary>Stores a number in all numeric types, so that it can be read in any of them.</summary>
    private void StoreWholeNumber(long number)
    {
        mLongValue = number;
        mIntValue = (int)Math.Clamp(number, int.MinValue, int.MaxValue);
        mFloatValue = number;
    }
}
