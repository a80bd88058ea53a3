namespace Engine.Tests.UI;

/// <summary>
/// The base of tests with a canvas of 1000 × 500 pixels, an event system, and simulated mouse and keyboard input.
/// Positions are in pixels from the lower left corner.
/// </summary>
public abstract class InterfaceTest : WorldTest
{
    protected InterfaceTest()
    {
        Canvas = new SceneObject("Canvas", typeof(Canvas)).GetComponent<Canvas>()!;
        Events = new SceneObject("EventSystem").AddComponent<EventSystem>();
    }

    protected Canvas Canvas { get; }
    protected EventSystem Events { get; }
    protected override HostOptions Options => new() { Width = 1000, Height = 500 };

    /// <summary>Creates an element with a component of the type <typeparamref name="T"/>.</summary>
    /// <param name="x">The distance of its left edge from the left edge of the parent.</param>
    /// <param name="y">The distance of its lower edge from the lower edge of the parent.</param>
    /// <param name="parent">The parent; null for the canvas.</param>
    protected T AddElement<T>(float x, float y, float width, float height, Component? parent = null,
        string name = "element") where T : Component
    {
        var element = new SceneObject(name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent == null ? Canvas.Transform : parent.Transform, keepWorld: false);
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = Vector2.Zero;
        rect.AnchoredPosition = new Vector2(x, y);
        rect.SizeDelta = new Vector2(width, height);
        return element.GetOrAdd<T>();
    }

    protected void MoveMouse(float x, float y)
    {
        Input.Simulate.Mouse(new Vector2(x, y));
        Step();
    }

    /// <summary>Moves the mouse, then presses its left button.</summary>
    protected void PressMouse(float x, float y)
    {
        MoveMouse(x, y);
        Input.Simulate.Button(0, down: true);
        Step();
    }

    protected void ReleaseMouse()
    {
        Input.Simulate.Button(0, down: false);
        Step();
    }

    protected void Click(float x, float y)
    {
        PressMouse(x, y);
        ReleaseMouse();
    }

    /// <summary>Presses and releases a key, while the modifier keys are held.</summary>
    protected void PressKey(Key key, params Key[] modifiers)
    {
        foreach (Key modifier in modifiers)
            Input.Simulate.Press(modifier, down: true);
        Input.Simulate.Press(key, down: true);
        Step();
        Input.Simulate.Press(key, down: false);
        foreach (Key modifier in modifiers)
            Input.Simulate.Press(modifier, down: false);
        Step();
    }

    protected void TypeText(string text)
    {
        Input.Simulate.Type(text);
        Step();
    }
}
