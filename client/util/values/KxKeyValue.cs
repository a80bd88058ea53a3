namespace Kestrun;

/// <summary>A value for the scripts, and the key under which they find it.</summary>
public sealed class KxKeyValue
{
    public string key = "";

    private object? mValue;
    private float mNumber;
    private bool mIsNumber;

    public object? value
    {
        get => mIsNumber ? mNumber : mValue;
        set => (mValue, mIsNumber) = (value, false);
    }

    public KxKeyValue()
    {
    }

    public KxKeyValue(string key, object? value)
    {
        this.key = key;
        this.value = value;
    }

    /// <summary>For what changes in every frame: the number needs no object of its own.</summary>
    public void SetNumber(float number) => (mValue, mNumber, mIsNumber) = (null, number, true);

    public bool IsNumber(out float number)
    {
        number = mNumber;
        return mIsNumber;
    }
}
