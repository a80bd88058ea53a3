namespace Engine;

/// <summary>An element that answers the pointer: it shows whether it is normal, hovered, pressed or disabled.</summary>
public class Selectable : Behaviour, IInterfaceElement, IPointerDown, IPointerUp, IPointerEnter, IPointerExit,
    ISelected, IDeselected
{
    private protected enum Look { Normal, Hovered, Pressed, Disabled }

    private bool mInteractable = true;
    private Graphic? mTargetGraphic;
    private Color mNormalColor = Color.White;
    private Color mHoverColor = new(0.96f, 0.96f, 0.96f);
    private Color mPressedColor = new(0.78f, 0.78f, 0.78f);
    private Color mDisabledColor = new(0.78f, 0.78f, 0.78f, 0.5f);
    private Sprite? mNormalSprite, mHoverSprite, mPressedSprite, mDisabledSprite;
    private bool mSwapsSprite;
    private Look? mShown;

    public bool Interactable { get => mInteractable; set => Change(ref mInteractable, value); }
    /// <summary>What changes its look; the graphic on the same object unless set.</summary>
    public Graphic? TargetGraphic { get => mTargetGraphic; set => Change(ref mTargetGraphic, value); }
    /// <summary>Colours are multiplied with the graphic's own.</summary>
    public Color NormalColor { get => mNormalColor; set => Change(ref mNormalColor, value); }
    public Color HoverColor { get => mHoverColor; set => Change(ref mHoverColor, value); }
    public Color PressedColor { get => mPressedColor; set => Change(ref mPressedColor, value); }
    public Color DisabledColor { get => mDisabledColor; set => Change(ref mDisabledColor, value); }
    /// <summary>Sprites take the place of the image's own while their state lasts.</summary>
    public Sprite? HoverSprite { get => mHoverSprite; set => Change(ref mHoverSprite, value); }
    public Sprite? PressedSprite { get => mPressedSprite; set => Change(ref mPressedSprite, value); }
    public Sprite? DisabledSprite { get => mDisabledSprite; set => Change(ref mDisabledSprite, value); }
    /// <summary>Seconds from one colour to the next.</summary>
    public float FadeSeconds { get; set; } = 0.1f;

    protected bool IsHovered { get; private set; }
    protected bool IsPressed { get; private set; }

    /// <summary>It is switched on, and so are all groups around it.</summary>
    public bool IsInteractable => mInteractable && IsActiveAndEnabled && CanvasGroup.AllowsUse(Transform);

    private Graphic? Target => mTargetGraphic == null ? GetComponent<Graphic>() : mTargetGraphic;

    /// <summary>Makes it the one that hears the keys.</summary>
    public void Select() => EventSystem.Current?.Select(SceneObject);

    public virtual void OnPointerDown(PointerEvent e)
    {
        if (e.PointerId < -1)
            return;
        IsPressed = true;
        Refresh();
    }

    public virtual void OnPointerUp(PointerEvent e)
    {
        if (e.PointerId < -1)
            return;
        IsPressed = false;
        Refresh();
    }

    public virtual void OnPointerEnter(PointerEvent e)
    {
        IsHovered = true;
        Refresh();
    }

    public virtual void OnPointerExit(PointerEvent e)
    {
        IsHovered = false;
        Refresh();
    }

    public virtual void OnSelected() { }
    public virtual void OnDeselected() { }

    internal override void Activated()
    {
        IsHovered = IsPressed = false;
        mShown = null;
        Refresh();
    }

    protected internal override void OnEnabled() => Refresh();
    protected internal override void OnDisabled() => Refresh();

    /// <summary>Shows the state that it is in, at once when it has just come.</summary>
    internal void Refresh()
    {
        if (SceneObject is null || !SceneObject.ActiveInHierarchy)
            return;
        Look look = !IsInteractable ? Look.Disabled : IsPressed ? Look.Pressed : IsHovered ? Look.Hovered : Look.Normal;
        Graphic? target = Target;
        if (target == null)
            return;
        target.CrossFadeColor(ColorOf(look), mShown is null ? 0 : FadeSeconds);
        if (target is Image image)
            ShowSprite(image, SpriteOf(look));
        mShown = look;
        OnRefreshed();
    }

    /// <summary>For controls with further parts that show whether they can be used.</summary>
    private protected virtual void OnRefreshed() { }

    private protected void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        Refresh();
    }

    private Color ColorOf(Look look) => look switch
    {
        Look.Hovered => mHoverColor,
        Look.Pressed => mPressedColor,
        Look.Disabled => mDisabledColor,
        _ => mNormalColor,
    };

    private protected virtual Sprite? SpriteOf(Look look) => look switch
    {
        Look.Hovered => mHoverSprite,
        Look.Pressed => mPressedSprite,
        Look.Disabled => mDisabledSprite,
        _ => null,
    };

    /// <summary>The image keeps its own sprite aside while another one shows.</summary>
    private void ShowSprite(Image image, Sprite? sprite)
    {
        if (sprite != null)
        {
            if (!mSwapsSprite)
                mNormalSprite = image.Sprite;
            mSwapsSprite = true;
            image.Sprite = sprite;
        }
        else if (mSwapsSprite)
        {
            mSwapsSprite = false;
            image.Sprite = mNormalSprite;
        }
    }
}
