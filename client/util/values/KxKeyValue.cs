namespace Kestrun;

/// <summary>A record that the client sends to the scripts. It consists of a key and a value.</summary>
public sealed class KxKeyValue
{
    public string key = "";

    private object? mValue;
    private float mNumber;
    private bool mIsNumber;

    public object? value
    {
        get => mIsNumber ? mNumber : mValue;
        set
        {
            mValue = value;
            mIsNumber = false;
        }
    }

    public KxKeyValue()
    {
    }

    public KxKeyValue(string key, object? value)
    {
        this.key = key;
        this.value = value;
    }

    /// <summary>
    /// Sets a number. Use this for values that change in every frame, because it creates no object for the number.
    /// </summary>
    public void SetNumber(float number)
    {
        mValue = null;
        mNumber = number;
        mIsNumber = true;
    }

    public bool TryGetNumber(out float number)
    {
        number = mNumber;
        return mIsNumber;
    }
}
