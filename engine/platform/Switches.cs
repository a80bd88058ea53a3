namespace Engine;

/// <summary>Things that are on or off, and what changed in this frame. Numbers out of range are always off.</summary>
internal sealed class Switches(int count)
{
    private readonly bool[] mOn = new bool[count];
    private readonly bool[] mChanged = new bool[count];

    public bool AnyChanged { get; private set; }
    public bool AnyOn => Array.IndexOf(mOn, true) >= 0;

    public bool IsOn(int index) => (uint)index < (uint)count && mOn[index];
    public bool WentOn(int index) => IsOn(index) && mChanged[index];
    public bool WentOff(int index) => (uint)index < (uint)count && !mOn[index] && mChanged[index];

    /// <summary>False when it has changed in this frame already and would change again.</summary>
    public bool Set(int index, bool on)
    {
        if ((uint)index >= (uint)count || mOn[index] == on)
            return true;
        if (mChanged[index])
            return false;
        mOn[index] = on;
        mChanged[index] = AnyChanged = true;
        return true;
    }

    /// <summary>For one of which nobody minds how often it changes.</summary>
    public void Put(int index, bool on)
    {
        if (mOn[index] == on)
            return;
        mOn[index] = on;
        mChanged[index] = AnyChanged = true;
    }

    public void Advance()
    {
        if (!AnyChanged)
            return;
        Array.Clear(mChanged);
        AnyChanged = false;
    }

    public void Clear()
    {
        Array.Clear(mOn);
        Advance();
    }
}
