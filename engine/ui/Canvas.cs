namespace Engine;

public enum CanvasMode { Screen, Camera, World }

/// <summary>
/// A page of interface. On the screen and before a camera it covers all of the target; <see cref="CanvasScaler"/> fits
/// a design size to that.
/// </summary>
public sealed class Canvas : Behaviour, IInterfaceElement
{
    private float mScaleFactor = 1;
    private bool mOverrideOrder;

    public CanvasMode Mode { get; set; }
    public Camera? Camera { get; set; }
    public float PlaneDistance { get; set; } = 100;
    /// <summary>Later canvases are drawn over earlier ones and get the pointer first.</summary>
    public int Order { get; set; }
    /// <summary>
    /// A canvas below another one is drawn with it, unless this puts it among all canvases by its own order.
    /// </summary>
    public bool OverrideOrder
    {
        get => mOverrideOrder;
        set
        {
            mOverrideOrder = value;
            if (SceneObject is not null)
                Transform.MarkTreeChanged();
        }
    }

    /// <summary>What lies on it looks for room beside all others, and isn't in anybody's way there.</summary>
    public bool GivesWay { get; set; }

    /// <summary>Pixels of the target for one unit of the design.</summary>
    public float ScaleFactor
    {
        get => RootCanvas.mScaleFactor;
        set => mScaleFactor = value > 0 ? value : 1;
    }

    /// <summary>The topmost one of its tree, which decides where and how large everything below is drawn.</summary>
    public Canvas RootCanvas
    {
        get
        {
            Canvas root = this;
            for (Transform? at = Transform.Parent; at is not null; at = at.Parent)
                if (at.SceneObject.GetComponent<Canvas>() is { } above)
                    root = above;
            return root;
        }
    }

    /// <summary>The camera through which it is seen; none for the screen's own.</summary>
    public Camera? ViewCamera => RootCanvas is { Mode: not CanvasMode.Screen } root ? root.CameraOrMain : null;

    internal CanvasPage Page { get; private set; } = null!;
    private Camera? CameraOrMain => Camera == null ? Engine.Camera.Main : Camera;

    /// <summary>Rebuilds and lays out everything that is dirty, ahead of the drawing.</summary>
    public static void UpdateAll() => CanvasStage.Update();

    /// <summary>Adds the places of the screen that its canvases cover, in pixels from the lower left.</summary>
    /// <param name="givesWay">Those of canvases that give way to the others, or of these.</param>
    public static void FindPanels(List<Rect> places, bool givesWay)
    {
        IReadOnlyList<CanvasPage> pages = CanvasStage.Pages;
        for (int i = 0; i < pages.Count; i++)
            if (pages[i].Canvas is { RootCanvas.Mode: CanvasMode.Screen } canvas && canvas.GivesWay == givesWay)
                pages[i].FindPanels(places);
    }

    internal override void Activated()
    {
        Page ??= new CanvasPage(this);
        Transform.MarkTreeChanged();
        CanvasStage.Add(this);
    }

    internal override void Deactivated()
    {
        CanvasStage.Remove(this);
        Transform.MarkTreeChanged();
    }

    internal override void Released() => Page?.Free();

    protected internal override void OnEnabled() => Transform.MarkTreeChanged();
    protected internal override void OnDisabled() => Transform.MarkTreeChanged();

    /// <summary>Spreads a topmost canvas over its target.</summary>
    internal void Fit()
    {
        CanvasScaler? scaler = GetComponent<CanvasScaler>();
        Camera? camera = Mode == CanvasMode.Camera ? CameraOrMain : null;
        if (Mode == CanvasMode.World || (Mode == CanvasMode.Camera && camera == null))
            return;

        Vector2 pixels = camera == null ? new(Screen.Width, Screen.Height) : new(camera.PixelWidth, camera.PixelHeight);
        if (scaler != null && scaler.Enabled)
            mScaleFactor = scaler.ScaleFor(pixels);
        var rect = (RectTransform)Transform;
        rect.SetSize(pixels / mScaleFactor);
        if (camera == null)
            Place(rect, new Vector3(pixels * (rect.Pivot), 0), Quaternion.Identity, mScaleFactor);
        else
            PlaceBefore(camera, rect, pixels);
    }

    private void PlaceBefore(Camera camera, RectTransform rect, Vector2 pixels)
    {
        float height = camera.Orthographic
            ? camera.OrthographicSize * 2
            : 2 * PlaneDistance * MathF.Tan(camera.FieldOfView * MathF.PI / 360);
        float unitsPerPixel = height / pixels.Y;
        Vector2 offset = pixels * (rect.Pivot - new Vector2(0.5f)) * unitsPerPixel;
        Transform view = camera.Transform;
        Vector3 center = view.Position + view.Forward * PlaneDistance;
        Place(rect, center + view.Right * offset.X + view.Up * offset.Y, view.Rotation, mScaleFactor * unitsPerPixel);
    }

    /// <summary>Leaves alone what stands right but for rounding, so that nothing below counts as moved.</summary>
    private static void Place(RectTransform rect, Vector3 position, Quaternion rotation, float scale)
    {
        if (Vector3.DistanceSquared(rect.Position, position) > 1e-8f)
            rect.Position = position;
        if (Math.Abs(Quaternion.Dot(rect.Rotation, rotation)) < 0.9999999f)
            rect.Rotation = rotation;
        rect.LocalScale = new Vector3(scale);
    }
}
