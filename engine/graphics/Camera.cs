namespace Engine;

public enum ClearMode { Sky, Color, Depth, Nothing }

/// <summary>
/// A component that draws the scene into the window or into a texture. Cameras with a lower <see cref="Depth"/> draw
/// first. Each camera calls the rendering hooks of the behaviours on its object: methods that run before rendering,
/// after rendering, and for the finished image (<see cref="Behaviour.OnImage"/>).
/// </summary>
public sealed class Camera : Behaviour
{
    private const float TO_RADIANS = MathF.PI / 180;

    private static readonly List<Camera> mActive = [];
    private static readonly List<Camera> mEnabledCameras = [];

    private float? mAspect;
    private Matrix4x4? mView, mProjection;

    public float Depth { get; set; }
    public ClearMode Clear { get; set; } = ClearMode.Color;
    public Color Background { get; set; } = Color.Black;
    public int CullingMask { get; set; } = -1;
    public bool Orthographic { get; set; }
    /// <summary>Half the height of the area that an orthographic camera sees, in metres.</summary>
    public float OrthographicSize { get; set; } = 5;
    /// <summary>The vertical angle of view in degrees.</summary>
    public float FieldOfView { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 1000;
    /// <summary>The part of the target that the camera covers, from 0 to 1 on both axes.</summary>
    public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    /// <summary>The texture that the camera draws into; null for the window.</summary>
    public RenderTexture? Target { get => field.OrNull(); set; }
    /// <summary>
    /// The texture whose depth buffer the camera uses; null to use the depth buffer of the target itself.
    /// </summary>
    public RenderTexture? TargetDepth { get => field.OrNull(); set; }
    /// <summary>True if shaders can read the depth that the camera has drawn, as "_CameraDepthTexture".</summary>
    public bool DepthTexture { get; set; }
    /// <summary>
    /// The number by which the camera divides the width and height of the image that it draws. A value above 1 saves
    /// time if image hooks (<see cref="Behaviour.OnImage"/>) blur the image anyway. Without image hooks, the value has
    /// no effect.
    /// </summary>
    public int ResolutionDivisor { get; set; } = 1;
    /// <summary>
    /// True if the camera shows the shadows of directional lights. The camera then needs a shadow map of its own.
    /// </summary>
    public bool DrawsShadows { get; set; } = true;

    /// <summary>
    /// The width of the camera's image divided by its height. By default, the camera computes it from its pixel size.
    /// </summary>
    [NotCopied]
    public float Aspect
    {
        get => mAspect ?? (float)Math.Max(PixelWidth, 1) / Math.Max(PixelHeight, 1);
        set => mAspect = value;
    }

    public int PixelWidth => (int)PixelArea.Width;
    public int PixelHeight => (int)PixelArea.Height;

    /// <summary>The area of the target that the camera covers, in pixels from the lower left.</summary>
    internal Rect PixelArea
    {
        get
        {
            RenderTexture? target = Target;
            (int width, int height) = target is null ? (Screen.Width, Screen.Height) : (target.Width, target.Height);
            int left = ToPixels(Viewport.XMin, width), right = ToPixels(Viewport.XMax, width);
            int bottom = ToPixels(Viewport.YMin, height), top = ToPixels(Viewport.YMax, height);
            return new(left, bottom, right - left, top - bottom);
        }
    }

    /// <summary>
    /// The matrix from world space to the camera's own space, in which the camera looks along the negative z axis. A
    /// matrix that was set stays the same when the object moves.
    /// </summary>
    [NotCopied]
    public Matrix4x4 View
    {
        get
        {
            if (mView is { } view)
                return view;

            // The object's scale is ignored. Mirroring z converts from left-handed world space to right-handed camera
            // space.
            Quaternion inverseRotation = Quaternion.Conjugate(Transform.Rotation);
            var translation = Matrix4x4.CreateTranslation(-Transform.Position);
            return translation * Matrix4x4.CreateFromQuaternion(inverseRotation) * Matrix4x4.CreateScale(1, 1, -1);
        }
        set => mView = value;
    }

    /// <summary>
    /// The matrix from the camera's space to clip space, with depth from -1 to 1. A matrix that was set stays the same
    /// when other properties of the camera change.
    /// </summary>
    [NotCopied]
    public Matrix4x4 Projection
    {
        get
        {
            if (mProjection is { } projection)
                return projection;
            return Orthographic ? CreateOrthographic() : CreatePerspective();
        }
        set => mProjection = value;
    }

    /// <summary>The first enabled camera tagged "MainCamera".</summary>
    public static Camera? Main
    {
        get
        {
            foreach (Camera camera in mActive)
                if (camera.IsActiveAndEnabled && camera.SceneObject.Tag == "MainCamera")
                    return camera;
            return null;
        }
    }

    /// <summary>All enabled cameras on active objects. Every access updates and returns the same list object.</summary>
    public static IReadOnlyList<Camera> All
    {
        get
        {
            mEnabledCameras.Clear();
            FindEnabled(mEnabledCameras);
            return mEnabledCameras;
        }
    }

    /// <summary>Draws what the camera sees now, even if the camera is disabled.</summary>
    public void Render() => CameraRenderer.Draw(this);
    /// <summary>
    /// Draws one triangle with each material of the scene into a hidden texture. This makes the graphics driver prepare
    /// all shaders, so that no later frame takes long. Call it when a scene has loaded, before the player sees it.
    /// </summary>
    public void Rehearse() => CameraRenderer.PrepareShaders(this);
    /// <summary>
    /// Draws what the camera sees with the given shader instead of the objects' own shaders. If a tag is given, draws
    /// only objects whose own shader has the same value for this tag as the given shader.
    /// </summary>
    public void RenderWith(Shader shader, string tag = "") => CameraRenderer.Draw(this, shader, tag);

    /// <summary>
    /// Copies the settings of another camera, except <see cref="ResolutionDivisor"/>. Position and rotation stay the same.
    /// </summary>
    public void CopyFrom(Camera other)
    {
        Depth = other.Depth;
        Clear = other.Clear;
        Background = other.Background;
        CullingMask = other.CullingMask;
        Orthographic = other.Orthographic;
        OrthographicSize = other.OrthographicSize;
        FieldOfView = other.FieldOfView;
        Near = other.Near;
        Far = other.Far;
        Viewport = other.Viewport;
        Target = other.Target;
        TargetDepth = other.TargetDepth;
        DepthTexture = other.DepthTexture;
        DrawsShadows = other.DrawsShadows;
        CopyOverridesFrom(other);
    }

    /// <summary>
    /// Converts a point from world space to viewport coordinates. They go from 0 to 1 across the camera's image, while
    /// screen coordinates are pixels of the target. In both, z is the distance in front of the camera.
    /// </summary>
    public Vector3 WorldToViewport(Vector3 world)
    {
        Vector3 viewPosition = Vector3.Transform(world, View);
        Vector4 clip = Vector4.Transform(viewPosition, Projection);
        float w = clip.W == 0 ? float.Epsilon : clip.W;
        return new(clip.X / w / 2 + 0.5f, clip.Y / w / 2 + 0.5f, -viewPosition.Z);
    }

    /// <summary>Converts viewport coordinates to a point in world space; see <see cref="WorldToViewport"/>.</summary>
    public Vector3 ViewportToWorld(Vector3 viewport)
    {
        // Undo the projection. It divides x * M11 + z * M31 + M41 by w to get a coordinate between -1 and 1, so solve this
        // for x, and likewise for y.
        Matrix4x4 p = Projection;
        float z = -viewport.Z;
        float w = z * p.M34 + p.M44;
        float x = ((viewport.X * 2 - 1) * w - z * p.M31 - p.M41) / p.M11;
        float y = ((viewport.Y * 2 - 1) * w - z * p.M32 - p.M42) / p.M22;
        Matrix4x4.Invert(View, out Matrix4x4 toWorld);
        return Vector3.Transform(new Vector3(x, y, z), toWorld);
    }

    public Vector3 WorldToScreen(Vector3 world)
    {
        Vector3 v = WorldToViewport(world);
        Rect area = PixelArea;
        return new(area.X + v.X * area.Width, area.Y + v.Y * area.Height, v.Z);
    }

    public Vector3 ScreenToWorld(Vector3 screen)
    {
        Rect area = PixelArea;
        return ViewportToWorld(new((screen.X - area.X) / area.Width, (screen.Y - area.Y) / area.Height, screen.Z));
    }

    /// <summary>Returns the ray that starts at the near plane and goes through a pixel of the target.</summary>
    public Ray ScreenToRay(Vector2 screen)
    {
        Vector3 start = ScreenToWorld(new(screen, Near));
        Vector3 pointAhead = ScreenToWorld(new(screen, Near + 1));
        return new(start, Vector3.Normalize(pointAhead - start));
    }

    internal override void CopyFrom(Component source, Copier copier) => CopyOverridesFrom((Camera)source);

    /// <summary>Copies the values that were set in place of the computed aspect and matrices.</summary>
    private void CopyOverridesFrom(Camera other)
    {
        mAspect = other.mAspect;
        mView = other.mView;
        mProjection = other.mProjection;
    }

    internal static void FindEnabled(List<Camera> result)
    {
        foreach (Camera camera in mActive)
            if (camera.IsActiveAndEnabled)
                result.Add(camera);
    }

    /// <summary>The camera's own shadow map; null until a shadow is drawn for the first time.</summary>
    internal ShadowMap? ShadowMap { get; set; }
    /// <summary>
    /// The image that the camera updates strip by strip while image hooks (<see cref="Behaviour.OnImage"/>) blur it.
    /// Null if the camera draws whole images.
    /// </summary>
    internal StripImage? StripImage { get; set; }

    internal override void OnActivated() => mActive.Add(this);
    internal override void OnDeactivated() => mActive.Remove(this);

    internal override void OnReleased()
    {
        ShadowMap?.Free();
        StripImage.Release(this);
    }

    private static int ToPixels(float part, int size) => (int)MathF.Round(Math.Clamp(part, 0, 1) * size);

    private Matrix4x4 CreatePerspective()
    {
        float scale = 1 / MathF.Tan(FieldOfView * TO_RADIANS / 2);
        return new(
            scale / Aspect, 0, 0, 0,
            0, scale, 0, 0,
            0, 0, -(Far + Near) / (Far - Near), -1,
            0, 0, -2 * Far * Near / (Far - Near), 0);
    }

    private Matrix4x4 CreateOrthographic() => new(
        1 / (OrthographicSize * Aspect), 0, 0, 0,
        0, 1 / OrthographicSize, 0, 0,
        0, 0, -2 / (Far - Near), 0,
        0, 0, -(Far + Near) / (Far - Near), 1);
}
