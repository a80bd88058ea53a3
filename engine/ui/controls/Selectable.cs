namespace Engine;

/// <summary>
/// An element that reacts to the pointer: it looks different while it is hovered, pressed or disabled.
/// </summary>
public class Selectable : Behaviour, IInterfaceElement, IPointerDown, IPointerUp, IPointerEnter, IPointerExit,
    ISelected, IDeselected
{
    private protected enum VisualState { Normal, Hovered, Pressed, Disabled }

    private bool mInteractable = true;
    private Graphic? mTargetGraphic;
    private Color mNormalColor = Color.White;
    private Color mHoverColor = new(0.96f, 0.96f, 0.96f);
    private Color mPressedColor = new(0.78f, 0.78f, 0.78f);
    private Color mDisabledColor = new(0.78f, 0.78f, 0.78f, 0.5f);
    private Sprite? mHoverSprite, mPressedSprite, mDisabledSprite;
    /// <summary>The image's own sprite, while the sprite of a state replaces it.</summary>
    private Sprite? mReplacedSprite;
    private bool mIsSpriteReplaced;
    /// <summary>The state that the element last showed; null if the element has just appeared.</summary>
    private VisualState? mShownState;

    public bool Interactable { get => mInteractable; set => Change(ref mInteractable, value); }
    /// <summary>
    /// The graphic whose colour and sprite show the state of the element. If it isn't set, the graphic on the same
    /// object is used.
    /// </summary>
    public Graphic? TargetGraphic { get => mTargetGraphic; set => Change(ref mTargetGraphic, value); }
    /// <summary>The colours for each state. They are multiplied with the graphic's own colour.</summary>
    public Color NormalColor { get => mNormalColor; set => Change(ref mNormalColor, value); }
    public Color HoverColor { get => mHoverColor; set => Change(ref mHoverColor, value); }
    public Color PressedColor { get => mPressedColor; set => Change(ref mPressedColor, value); }
    public Color DisabledColor { get => mDisabledColor; set => Change(ref mDisabledColor, value); }
    /// <summary>The sprites for each state. They replace the image's own sprite while the state lasts.</summary>
    public Sprite? HoverSprite { get => mHoverSprite; set => Change(ref mHoverSprite, value); }
    public Sprite? PressedSprite { get => mPressedSprite; set => Change(ref mPressedSprite, value); }
    public Sprite? DisabledSprite { get => mDisabledSprite; set => Change(ref mDisabledSprite, value); }
    /// <summary>The duration of the change from one state's colour to the next, in seconds.</summary>
    public float FadeSeconds { get; set; } = 0.1f;

    protected bool IsHovered { get; private set; }
    protected bool IsPressed { get; private set; }

    /// <summary>
    /// True if the player can use the element. This also requires that all groups that contain the element allow it.
    /// </summary>
    public bool IsInteractable => mInteractable && IsActiveAndEnabled && CanvasGroup.AllowsInteraction(Transform);

    private Graphic? Target => mTargetGraphic == null ? GetComponent<Graphic>() : mTargetGraphic;

    /// <summary>Selects this element, so that it receives the keyboard input.</summary>
    public void Select() => EventSystem.Current?.Select(SceneObject);

    public virtual void OnPointerDown(PointerEvent e)
    {
        if (!e.IsPrimary)
            return;
        IsPressed = true;
        UpdateAppearance();
    }

    public virtual void OnPointerUp(PointerEvent e)
    {
        if (!e.IsPrimary)
            return;
        IsPressed = false;
        UpdateAppearance();
    }

    public virtual void OnPointerEnter(PointerEvent e)
    {
        IsHovered = true;
        UpdateAppearance();
    }

    public virtual void OnPointerExit(PointerEvent e)
    {
        IsHovered = false;
        UpdateAppearance();
    }

    public virtual void OnSelected() { }
    public virtual void OnDeselected() { }

    internal override void OnActivated()
    {
        IsHovered = IsPressed = false;
        mShownState = null;
        UpdateAppearance();
    }

    protected internal override void OnEnabled() => UpdateAppearance();
    protected internal override void OnDisabled() => UpdateAppearance();

    /// <summary>
    /// Updates the colour and the sprite for the current state. The colour changes gradually, unless the element has
    /// just appeared.
    /// </summary>
    internal void UpdateAppearance()
    {
        if (SceneObject is null || !SceneObject.ActiveInHierarchy)
            return;
        Graphic? target = Target;
        if (target == null)
            return;
        VisualState state = GetState();
        target.CrossFadeColor(GetColor(state), mShownState is null ? 0 : FadeSeconds);
        if (target is Image image)
            ShowSprite(image, GetSprite(state));
        mShownState = state;
        OnAppearanceUpdated();
    }

    /// <summary>
    /// Called after the look has been updated. Controls with further parts override it to update these too.
    /// </summary>
    private protected virtual void OnAppearanceUpdated() { }

    private protected void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        UpdateAppearance();
    }

    private VisualState GetState()
    {
        if (!IsInteractable)
            return VisualState.Disabled;
        if (IsPressed)
            return VisualState.Pressed;
        return IsHovered ? VisualState.Hovered : VisualState.Normal;
    }

    private Color GetColor(VisualState state) => state switch
    {
        VisualState.Hovered => mHoverColor,
        VisualState.Pressed => mPressedColor,
        VisualState.Disabled => mDisabledColor,
        _ => mNormalColor,
    };

    private protected virtual Sprite? GetSprite(VisualState state) => state switch
    {
        VisualState.Hovered => mHoverSprite,
        VisualState.Pressed => mPressedSprite,
        VisualState.Disabled => mDisabledSprite,
        _ => null,
    };

    /// <summary>Shows the sprite of a state, or the image's own sprite if the state has none.</summary>
    private void ShowSprite(Image image, Sprite? sprite)
    {
        if (sprite != null)
        {
            if (!mIsSpriteReplaced)
                mReplacedSprite = image.Sprite;
            mIsSpriteReplaced = true;
            image.Sprite = sprite;
        }
        else if (mIsSpriteReplaced)
        {
            mIsSpriteReplaced = false;
            image.Sprite = mReplacedSprite;
        }
    }
}
