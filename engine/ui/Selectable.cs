/*
 * Holds the settings and events of the basic controls as plain properties, with little logic of
 * its own. Selectable carries the interactable flag and one look per state, which Button, Toggle,
 * Slider and InputField inherit. ScrollView derives from Behaviour directly, so it has neither the
 * flag nor the state colors.
 */
namespace Engine;

/// <summary>An element that answers the pointer: it shows whether it is normal, hovered, pressed or disabled.</summary>
public class Selectable : Behaviour
{
    public bool Interactable { get; set; } = true;
    public Graphic? TargetGraphic { get; set; }
    public Color NormalColor { get; set; } = Color.White;
    public Color HoverColor { get; set; } = new(0.96f, 0.96f, 0.96f);
    public Color PressedColor { get; set; } = new(0.78f, 0.78f, 0.78f);
    /// <summary>
    /// The same grey as PressedColor; only the alpha of 0.5 tells the two states apart.
    /// </summary>
    public Color DisabledColor { get; set; } = new(0.78f, 0.78f, 0.78f, 0.5f);
    public Sprite? PressedSprite { get; set; }
    public Sprite? DisabledSprite { get; set; }
}

public sealed class Button : Selectable
{
    public event Action? Clicked;
}

public sealed class Toggle : Selectable
{
    /// <summary>
    /// Assigning this only stores the value; the setter doesn't raise Changed.
    /// </summary>
    public bool IsOn { get; set; }
    public Graphic? Checkmark { get; set; }
    public event Action<bool>? Changed;
}

public sealed class Slider : Selectable
{
    public float Min { get; set; }
    public float Max { get; set; } = 1;
    /// <summary>
    /// Stored as given: the setter neither clamps to Min and Max nor rounds for WholeNumbers. A new
    /// slider is at 0 in a range from 0 to 1.
    /// </summary>
    public float Value { get; set; }
    public bool WholeNumbers { get; set; }
    public RectTransform? Fill { get; set; }
    public RectTransform? Handle { get; set; }
    public event Action<float>? Changed;
}

/// <summary>
/// Standard must stay first: as value 0 it is the Kind of a new InputField.
/// </summary>
public enum InputKind { Standard, Integer, Decimal, Password }

public sealed class InputField : Selectable
{
    public string Value { get; set; } = "";
    public Text? TextView { get; set; }
    public Graphic? Placeholder { get; set; }
    public InputKind Kind { get; set; }
    /// <summary>0 for no limit.</summary>
    public int CharacterLimit { get; set; }
    public bool Multiline { get; set; }
    public bool IsFocused => throw new NotImplementedException();
    public event Action<string>? Changed;
    public event Action<string>? Submitted;
    public void Focus() => throw new NotImplementedException();
    public void Unfocus() => throw new NotImplementedException();
}

public sealed class ScrollView : Behaviour
{
    public RectTransform? Content { get; set; }
    public RectTransform? Viewport { get; set; }
    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;
    /// <summary>From 0 (left, bottom) to 1.</summary>
    public Vector2 Position { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public event Action<Vector2>? Scrolled;
}
