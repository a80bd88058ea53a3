namespace Kestrun;

/// <summary>A value for the scripts, and the key under which they find it.</summary>
public sealed class KxKeyValue
{
    public string key = "";
    public object? value;

    public KxKeyValue()
    {
    }

    public KxKeyValue(string key, object? value)
    {
        this.key = key;
        this.value = value;
    }
}
