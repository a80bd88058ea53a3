namespace Engine;

public enum ClearMode { Sky, Color, Depth, Nothing }

/// <summary>
/// Looks at the scene and draws it, into the window or into a texture. Cameras draw in the order of their depth. Each
/// calls its object's hooks: before render, after render, image.
/// </summary>
public sealed class Camera : Behaviour
{
    private const float TO_RADIANS = MathF.PI / 180;

    private static readonly List<Camera> mActive = [];
    private static readonly List<Camera> mEnabledOnes = [];

    private float? mAspect;
    private Matrix4x4? mView, mProjection;

    public float Depth { get; set; }
    public ClearMode Clear { get; set; } = ClearMode.Color;
    public Color Background { get; set; } = Color.Black;
    public int CullingMask { get; set; } = -1;
    public bool Orthographic { get; set; }
    /// <summary>Half the height of what an orthographic camera sees.</summary>
    public float OrthographicSize { get; set; } = 5;
    /// <summary>The vertical angle of view in degrees.</summary>
    public float FieldOfView { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 1000;
    /// <summary>The part of the target that it covers, from 0 to 1.</summary>
    public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    /// <summary>Null, or destroyed, for the window.</summary>
    public RenderTexture? Target { get => field == null ? null : field; set; }
    /// <summary>By whose depth it draws into its target; null for the target's own.</summary>
    public RenderTexture? TargetDepth { get => field == null ? null : field; set; }
    /// <summary>Keeps a depth texture for shaders ("_CameraDepthTexture").</summary>
    public bool DepthTexture { get; set; }
    /// <summary>
    /// The pixels of the picture, in a row, that are drawn as one before image hooks get it: for those that blur it anyway.
    /// </summary>
    public int Coarseness { get; set; } = 1;
    /// <summary>Shows the shadows that far lights throw, for which it needs a map of its own.</summary>
    public bool DrawsShadows { get; set; } = true;

    /// <summary>Width by height; the target's unless set.</summary>
    [NotCopied]
    public float Aspect
    {
        get => mAspect ?? (float)Math.Max(PixelWidth, 1) / Math.Max(PixelHeight, 1);
        set => mAspect = value;
    }

    public int PixelWidth => (int)PixelArea.Width;
    public int PixelHeight => (int)PixelArea.Height;

    /// <summary>What it covers of its target, in pixels from the lower left.</summary>
    internal Rect PixelArea
    {
        get
        {
            RenderTexture? target = Target;
            (int width, int height) = target is null ? (Screen.Width, Screen.Height) : (target.Width, target.Height);
            int left = Pixel(Viewport.XMin, width), bottom = Pixel(Viewport.YMin, height);
            return new(left, bottom, Pixel(Viewport.XMax, width) - left, Pixel(Viewport.YMax, height) - bottom);
        }
    }

    /// <summary>
    /// From the world to the camera's own space, which looks along its negative z axis, as shaders want it. Once set, it
    /// doesn't follow the object any more.
    /// </summary>
    [NotCopied]
    public Matrix4x4 View
    {
        get
        {
            if (mView is { } view)
                return view;
            // The object's scale doesn't count. The mirrored z is the only step from left-handed to right-handed.
            Quaternion rotation = Quaternion.Conjugate(Transform.Rotation);
            Matrix4x4 m = Matrix4x4.CreateTranslation(-Transform.Position) * Matrix4x4.CreateFromQuaternion(rotation);
            return m * Matrix4x4.CreateScale(1, 1, -1);
        }
        set => mView = value;
    }

    /// <summary>From the camera's space to the picture, depth from -1 to 1. Once set, it stays.</summary>
    [NotCopied]
    public Matrix4x4 Projection
    {
        get => mProjection ?? (Orthographic ? Parallel() : Perspective());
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

    /// <summary>The enabled ones on active objects; a list that the next call fills anew.</summary>
    public static IReadOnlyList<Camera> All
    {
        get
        {
            mEnabledOnes.Clear();
            FindEnabled(mEnabledOnes);
            return mEnabledOnes;
        }
    }

    /// <summary>Draws now, also when it isn't enabled.</summary>
    public void Render() => CameraRenderer.Draw(this);
    /// <summary>
    /// Draws a little of everything that it may come to see, where nobody looks, so that this takes no longer than usual when
    /// it does. To be called when a scene stands, before the player sees it.
    /// </summary>
    public void Rehearse() => CameraRenderer.Rehearse(this);
    /// <summary>Draws everything with this shader; with a tag, only what has the same value of it.</summary>
    public void RenderWith(Shader shader, string tag = "") => CameraRenderer.Draw(this, shader, tag);

    /// <summary>Takes over every setting of another camera, but not its place.</summary>
    public void CopyFrom(Camera other)
    {
        (Depth, Clear, Background, CullingMask) = (other.Depth, other.Clear, other.Background, other.CullingMask);
        (Orthographic, OrthographicSize, FieldOfView) = (other.Orthographic, other.OrthographicSize, other.FieldOfView);
        (Near, Far, Viewport) = (other.Near, other.Far, other.Viewport);
        (Target, TargetDepth, DepthTexture, DrawsShadows) =
            (other.Target, other.TargetDepth, other.DepthTexture, other.DrawsShadows);
        (mAspect, mView, mProjection) = (other.mAspect, other.mView, other.mProjection);
    }

    /// <summary>Viewport points lie between 0 and 1, screen points in pixels of the target; z is the distance</summary>
    public Vector3 WorldToViewport(Vector3 world)
    {
        Vector3 seen = Vector3.Transform(world, View);
        Vector4 clip = Vector4.Transform(seen, Projection);
        float w = clip.W == 0 ? float.Epsilon : clip.W;
        return new(clip.X / w / 2 + 0.5f, clip.Y / w / 2 + 0.5f, -seen.Z);
    }

    public Vector3 ViewportToWorld(Vector3 viewport)
    {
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

    /// <summary>From the near plane on.</summary>
    public Ray ScreenToRay(Vector2 screen)
    {
        Vector3 start = ScreenToWorld(new(screen, Near));
        return new(start, Vector3.Normalize(ScreenToWorld(new(screen, Near + 1)) - start));
    }

    internal override void CopyFrom(Component source, Copier copier)
    {
        var other = (Camera)source;
        (mAspect, mView, mProjection) = (other.mAspect, other.mView, other.mProjection);
    }

    internal static void FindEnabled(List<Camera> into)
    {
        foreach (Camera camera in mActive)
            if (camera.IsActiveAndEnabled)
                into.Add(camera);
    }

    /// <summary>Drawn for this camera alone; none before the first shadow.</summary>
    internal ShadowMap? Shadows { get; set; }
    /// <summary>While its picture is blurred.</summary>
    internal StripPicture? Strips { get; set; }

    internal override void Activated() => mActive.Add(this);
    internal override void Deactivated() => mActive.Remove(this);

    internal override void Released()
    {
        Shadows?.Free();
        StripPicture.Forget(this);
    }

    private static int Pixel(float part, int size) => (int)MathF.Round(Math.Clamp(part, 0, 1) * size);

    private Matrix4x4 Perspective()
    {
        float scale = 1 / MathF.Tan(FieldOfView * TO_RADIANS / 2);
        return new(
            scale / Aspect, 0, 0, 0,
            0, scale, 0, 0,
            0, 0, -(Far + Near) / (Far - Near), -1,
            0, 0, -2 * Far * Near / (Far - Near), 0);
    }

    private Matrix4x4 Parallel() => new(
        1 / (OrthographicSize * Aspect), 0, 0, 0,
        0, 1 / OrthographicSize, 0, 0,
        0, 0, -2 / (Far - Near), 0,
        0, 0, -(Far + Near) / (Far - Near), 1);
}
