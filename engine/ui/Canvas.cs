namespace Engine;

/// <summary>
/// Where a canvas is drawn: over everything else on the screen, at a fixed distance in front of a camera, or at its own
/// place in the world.
/// </summary>
public enum CanvasMode { Screen, Camera, World }

/// <summary>
/// A rectangle that contains elements of the interface. In the modes Screen and Camera it always covers the whole
/// render target, and a <see cref="CanvasScaler"/> scales the elements to the target's size.
/// </summary>
public sealed class Canvas : Behaviour, IInterfaceElement
{
    private float mScaleFactor = 1;
    private bool mOverrideOrder;

    public CanvasMode Mode { get; set; }
    public Camera? Camera { get; set; }
    public float PlaneDistance { get; set; } = 100;
    /// <summary>Canvases with a higher order are drawn over the others and receive pointer events first.</summary>
    public int Order { get; set; }
    /// <summary>
    /// True if a canvas inside another canvas is drawn separately, in the position that its own <see cref="Order"/>
    /// gives it. Otherwise its elements are drawn together with those of the outer canvas.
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

    /// <summary>
    /// True if the elements of this canvas must not cover those of other canvases. The engine doesn't take care of
    /// that: the game moves the elements, and calls <see cref="AddCoveredAreas"/> to find out which areas are taken.
    /// </summary>
    public bool GivesWay { get; set; }

    /// <summary>Pixels of the render target per unit of the interface.</summary>
    public float ScaleFactor
    {
        get => RootCanvas.mScaleFactor;
        set => mScaleFactor = value > 0 ? value : 1;
    }

    /// <summary>
    /// The outermost canvas that contains this one, or this canvas itself if no other one contains it. Its mode, camera
    /// and scale apply to all canvases inside it.
    /// </summary>
    public Canvas RootCanvas
    {
        get
        {
            Canvas root = this;
            for (Transform? ancestor = Transform.Parent; ancestor is not null; ancestor = ancestor.Parent)
                if (ancestor.SceneObject.GetComponent<Canvas>() is { } outer)
                    root = outer;
            return root;
        }
    }

    /// <summary>The camera that shows the canvas; null for canvases in the mode Screen.</summary>
    public Camera? ViewCamera
    {
        get
        {
            Canvas root = RootCanvas;
            return root.Mode == CanvasMode.Screen ? null : root.CameraOrMain;
        }
    }

    internal CanvasPage Page { get; private set; } = null!;
    private Camera? CameraOrMain => Camera == null ? Engine.Camera.Main : Camera;

    /// <summary>Updates all canvases at once, instead of waiting until the frame is drawn.</summary>
    public static void UpdateAll() => CanvasSystem.Update();

    /// <summary>
    /// Adds to a list the areas of the screen that images and texts cover, in pixels from the lower left corner.
    /// </summary>
    /// <param name="givesWay">True to search only canvases with <see cref="GivesWay"/>, false to search only the
    /// others.</param>
    public static void AddCoveredAreas(List<Rect> areas, bool givesWay)
    {
        // A canvas gives way if the game keeps its elements out of the areas that other canvases cover.
        IReadOnlyList<CanvasPage> pages = CanvasSystem.Pages;
        for (int i = 0; i < pages.Count; i++)
        {
            Canvas canvas = pages[i].Canvas;
            if (canvas.RootCanvas.Mode == CanvasMode.Screen && canvas.GivesWay == givesWay)
                pages[i].AddCoveredAreas(areas);
        }
    }

    internal override void OnActivated()
    {
        Page ??= new CanvasPage(this);
        Transform.MarkTreeChanged();
        CanvasSystem.Add(this);
    }

    internal override void OnDeactivated()
    {
        CanvasSystem.Remove(this);
        Transform.MarkTreeChanged();
    }

    internal override void OnReleased() => Page?.Free();

    protected internal override void OnEnabled() => Transform.MarkTreeChanged();
    protected internal override void OnDisabled() => Transform.MarkTreeChanged();

    /// <summary>
    /// Makes a root canvas as large as its render target. Canvases in the mode World keep their size.
    /// </summary>
    internal void FitToTarget()
    {
        if (Mode == CanvasMode.World)
            return;
        Camera? camera = Mode == CanvasMode.Camera ? CameraOrMain : null;
        if (Mode == CanvasMode.Camera && camera == null)
            return;

        Vector2 pixels = camera == null ? new(Screen.Width, Screen.Height) : new(camera.PixelWidth, camera.PixelHeight);
        CanvasScaler? scaler = GetComponent<CanvasScaler>();
        if (scaler != null && scaler.Enabled)
            mScaleFactor = scaler.GetScale(pixels);
        var rect = (RectTransform)Transform;
        rect.SetSize(pixels / mScaleFactor);

        if (camera == null)
            SetTransform(rect, new Vector3(pixels * rect.Pivot, 0), Quaternion.Identity, mScaleFactor);
        else
            PlaceInFrontOfCamera(camera, rect, pixels);
    }

    private void PlaceInFrontOfCamera(Camera camera, RectTransform rect, Vector2 pixels)
    {
        // The height of the camera's view at the distance of the canvas, in metres.
        float halfFieldOfView = camera.FieldOfView * MathF.PI / 360; // In radians.
        float visibleHeight = camera.Orthographic
            ? camera.OrthographicSize * 2
            : 2 * PlaneDistance * MathF.Tan(halfFieldOfView);
        float unitsPerPixel = visibleHeight / pixels.Y;
        Vector2 offset = pixels * (rect.Pivot - new Vector2(0.5f)) * unitsPerPixel;
        Transform view = camera.Transform;
        Vector3 center = view.Position + view.Forward * PlaneDistance;
        Vector3 position = center + view.Right * offset.X + view.Up * offset.Y;
        SetTransform(rect, position, view.Rotation, mScaleFactor * unitsPerPixel);
    }

    /// <summary>
    /// Sets the position, rotation and scale of a canvas. Ignores changes that are only rounding errors, because each
    /// change also marks all elements on the canvas as moved.
    /// </summary>
    private static void SetTransform(RectTransform rect, Vector3 position, Quaternion rotation, float scale)
    {
        if (Vector3.DistanceSquared(rect.Position, position) > 1e-8f)
            rect.Position = position;
        if (Math.Abs(Quaternion.Dot(rect.Rotation, rotation)) < 0.9999999f)
            rect.Rotation = rotation;
        rect.LocalScale = new Vector3(scale);
    }
}
