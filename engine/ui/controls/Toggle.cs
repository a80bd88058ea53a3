namespace Engine;

/// <summary>A control that is on or off. Of all toggles with the same <see cref="Group"/>, at most one is on.</summary>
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

    /// <summary>The graphic that is visible while the toggle is on.</summary>
    public Graphic? Checkmark
    {
        get => mCheckmark;
        set
        {
            mCheckmark = value;
            ShowCheckmark(seconds: 0);
        }
    }

    /// <summary>
    /// The object that contains this toggle and its alternatives. The player can switch on another toggle of the group,
    /// but can't switch off the current one.
    /// </summary>
    public SceneObject? Group { get; set; }

    public event Action<bool>? Changed;

    public void OnPointerClick(PointerEvent e)
    {
        if (!e.IsPrimary || !IsInteractable)
            return;
        if (Group == null || !mIsOn)
            IsOn = !mIsOn;
    }

    internal override void OnActivated()
    {
        base.OnActivated();
        ShowCheckmark(seconds: 0);
    }

    private protected override void OnAppearanceUpdated() => ShowCheckmark(FadeSeconds);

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
