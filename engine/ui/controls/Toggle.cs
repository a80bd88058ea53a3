namespace Engine;

/// <summary>Is on or off. Of several with the same <see cref="Group"/> one at most is on.</summary>
public sealed class Toggle : Selectable, IPointerClick
{
    private bool mIsOn;
    private Graphic? mCheckmark;

    public bool IsOn
    {
        get => mIsOn;
        set
        {
            if (mIsOn == value)
                return;
            mIsOn = value;
            ShowCheckmark(FadeSeconds);
            if (value)
                SwitchOthersOff();
            Changed?.Invoke(value);
        }
    }

    /// <summary>Seen while it is on.</summary>
    public Graphic? Checkmark
    {
        get => mCheckmark;
        set
        {
            mCheckmark = value;
            ShowCheckmark(0);
        }
    }

    /// <summary>
    /// An object that all toggles of a choice name, such as the one around them. A click can't undo a choice.
    /// </summary>
    public SceneObject? Group { get; set; }

    public event Action<bool>? Changed;

    public void OnPointerClick(PointerEvent e)
    {
        if (e.PointerId < -1 || !IsInteractable)
            return;
        if (Group == null || !mIsOn)
            IsOn = !mIsOn;
    }

    internal override void Activated()
    {
        base.Activated();
        ShowCheckmark(0);
    }

    private protected override void OnRefreshed() => ShowCheckmark(FadeSeconds);

    private void ShowCheckmark(float seconds)
    {
        if (mCheckmark == null)
            return;
        float alpha = IsInteractable ? 1 : DisabledColor.A;
        mCheckmark.CrossFadeAlpha(mIsOn ? alpha : 0, seconds);
    }

    private void SwitchOthersOff()
    {
        if (Group == null)
            return;
        var toggles = new List<Toggle>();
        Group.GetInChildren(toggles, inactive: true);
        foreach (Toggle other in toggles)
            if (other != this && other.Group == Group)
                other.IsOn = false;
    }
}
