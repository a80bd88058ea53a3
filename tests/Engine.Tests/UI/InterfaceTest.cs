namespace Engine.Tests.UI;

/// <summary>A canvas of 1000 × 500 pixels, an event system, and a hand on the mouse.</summary>
public abstract class InterfaceTest : WorldTest
{
    protected InterfaceTest()
    {
        Screen = new SceneObject("Canvas", typeof(Canvas));
        Events = new SceneObject("EventSystem").AddComponent<EventSystem>();
    }

    protected SceneObject Screen { get; }
    protected EventSystem Events { get; }
    protected override HostOptions Options => new() { Width = 1000, Height = 500 };

    /// <summary>An element by its lower left corner and size, in pixels.</summary>
    protected T Add<T>(float x, float y, float width, float height, Component? parent = null,
        string name = "element") where T : Component
    {
        var element = new SceneObject(name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent == null ? Screen.Transform : parent.Transform, false);
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = Vector2.Zero;
        rect.AnchoredPosition = new Vector2(x, y);
        rect.SizeDelta = new Vector2(width, height);
        return element.GetOrAdd<T>();
    }

    protected void MoveTo(float x, float y)
    {
        Input.Simulate.Mouse(new Vector2(x, y));
        Step();
    }

    protected void Press(float x, float y)
    {
        MoveTo(x, y);
        Input.Simulate.Button(0, true);
        Step();
    }

    protected void Release()
    {
        Input.Simulate.Button(0, false);
        Step();
    }

    protected void Click(float x, float y)
    {
        Press(x, y);
        Release();
    }

    protected void Type(Key key, params Key[] held)
    {
        foreach (Key modifier in held)
            Input.Simulate.Press(modifier, true);
        Input.Simulate.Press(key, true);
        Step();
        Input.Simulate.Press(key, false);
        foreach (Key modifier in held)
            Input.Simulate.Press(modifier, false);
        Step();
    }

    protected void Write(string text)
    {
        Input.Simulate.Type(text);
        Step();
    }
}
