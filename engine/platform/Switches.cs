namespace Engine;

/// <summary>
/// A set of states, such as keys, that can be on or off. It also records which of them have changed in the current
/// frame. Indexes out of range are always off.
/// </summary>
internal sealed class Switches(int count)
{
    private readonly bool[] mOn = new bool[count];
    private readonly bool[] mChanged = new bool[count];

    public bool AnyChanged { get; private set; }
    public bool AnyOn => Array.IndexOf(mOn, true) >= 0;

    public bool IsOn(int index) => IsInRange(index) && mOn[index];
    public bool WasTurnedOn(int index) => IsOn(index) && mChanged[index];
    public bool WasTurnedOff(int index) => IsInRange(index) && !mOn[index] && mChanged[index];

    /// <summary>
    /// Changes a state. Returns false, and changes nothing, if the state has already changed in this frame.
    /// </summary>
    public bool TrySet(int index, bool on)
    {
        if (!IsInRange(index) || mOn[index] == on)
            return true;
        if (mChanged[index])
            return false;
        Set(index, on);
        return true;
    }

    /// <summary>Changes a state even if it has already changed in this frame.</summary>
    public void Set(int index, bool on)
    {
        if (mOn[index] == on)
            return;
        mOn[index] = on;
        mChanged[index] = true;
        AnyChanged = true;
    }

    public void ForgetChanges()
    {
        if (!AnyChanged)
            return;
        Array.Clear(mChanged);
        AnyChanged = false;
    }

    public void Clear()
    {
        Array.Clear(mOn);
        ForgetChanges();
    }

    private bool IsInRange(int index) => index >= 0 && index < count;
}
