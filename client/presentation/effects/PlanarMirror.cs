using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Draws the reflection of the world on a horizontal plane, as the main camera sees it. Shaders read it from
/// "_ReflectionEffectTex" at the same screen position as the point on the plane. "_ReflectionEffectFade" grows from 0 to
/// 1 after the reflection has been enabled.
/// </summary>
public sealed class PlanarMirror
{
    private const string TEXTURE_PROPERTY = "_ReflectionEffectTex";
    private const string FADE_PROPERTY = "_ReflectionEffectFade";
    private const float FADE_TIME = 0.5f;
    /// <summary>
    /// The maximum distance by which waves distort the reflection, relative to the size of the screen. The reflection is
    /// drawn with this margin.
    /// </summary>
    private const float MARGIN = 0.03f;

    private readonly List<Renderer> mSurfaces = [];
    private RenderTexture? mRenderTexture;
    private Camera? mReflectionCamera;
    private Camera? mMainCamera;
    private float mFade;
    /// <summary>The view of the main camera when the reflection was last drawn.</summary>
    private Matrix4x4 mLastView;

    /// <param name="water">
    /// An object on the plane. If the object or its children have renderers, only the part of the reflection that is
    /// visible on them is drawn.
    /// </param>
    /// <param name="offset">Metres from the object up to the plane. Objects below the plane aren't reflected.</param>
    /// <returns>False if there is no main camera.</returns>
    public bool Render(SceneObject water, float offset)
    {
        CheckCameraAndRenderTex();
        if (mReflectionCamera == null || mMainCamera == null)
            return false;

        // The image is blurred while a menu is open, so movements in the reflection wouldn't be visible. Draw it again
        // only if the camera has moved.
        Matrix4x4 viewProjection = mMainCamera.View * mMainCamera.Projection;
        if (mMainCamera.ResolutionDivisor > 1 && mFade >= 1 && viewProjection == mLastView)
            return true;
        mLastView = viewProjection;

        Rect visiblePart = GetScreenBounds(mMainCamera, water);
        if (visiblePart.Width <= 0 || visiblePart.Height <= 0)
            return true;

        // Place the reflection camera where the main camera appears in the mirror.
        Vector3 normal = Vector3.UnitY;
        Vector3 position = water.Transform.Position;
        Matrix4x4 mirror = CalculateReflectionMatrix(new(normal, -Vector3.Dot(normal, position) - offset));
        Transform cameraTransform = mMainCamera.Transform;
        Transform reflectionTransform = mReflectionCamera.Transform;
        Vector3 angles = cameraTransform.EulerAngles;
        reflectionTransform.Position = Vector3.Transform(cameraTransform.Position, mirror);
        reflectionTransform.EulerAngles = new(0, angles.Y, angles.Z);
        mReflectionCamera.View = mirror * mMainCamera.View;

        // Draw only the visible part of the water, and nothing that is below its surface.
        Vector4 clipPlane = CameraSpacePlane(mReflectionCamera, position, normal, sideSign: 1, offset);
        Matrix4x4 projection = ZoomTo(mMainCamera.Projection, visiblePart);
        mReflectionCamera.Viewport = visiblePart;
        mReflectionCamera.Projection = CalculateObliqueMatrix(projection, clipPlane, sideSign: -1);
        mReflectionCamera.Target = mRenderTexture;

        // In a mirror, the front of each triangle looks like its back.
        bool wasInverted = Graphics.InvertCulling;
        Graphics.InvertCulling = !wasInverted;
        try
        {
            mReflectionCamera.Render();
        }
        finally
        {
            Graphics.InvertCulling = wasInverted;
            reflectionTransform.Position = cameraTransform.Position;
        }

        mFade = Math.Min(mFade + Time.Delta / FADE_TIME, 1);
        Graphics.SetGlobal(FADE_PROPERTY, mFade);
        Graphics.SetGlobal(TEXTURE_PROPERTY, mRenderTexture);
        return true;
    }

    public void CheckCameraAndRenderTex()
    {
        (int width, int height) = Graphics.LimitSceneSize(Screen.Width, Screen.Height);
        if (mRenderTexture == null)
            CreateRenderTexture();
        else if ((mRenderTexture.Width, mRenderTexture.Height) != (width, height))
            ReplaceRenderTexture(width, height);
        CheckCamera();
    }

    /// <summary>Creates a texture for the current size of the screen.</summary>
    public void CreateRenderTexture()
    {
        DestroyRenderTexture();
        (int width, int height) = Graphics.LimitSceneSize(Screen.Width, Screen.Height);
        ReplaceRenderTexture(width, height);
    }

    /// <summary>Creates a texture with another size. The reflection doesn't fade in again.</summary>
    private void ReplaceRenderTexture(int width, int height)
    {
        EngineObject.Destroy(mRenderTexture);
        mRenderTexture = new RenderTexture(width, height) { Name = "ReflectionEffect RT" };
        mLastView = default;
    }

    public void CheckCamera()
    {
        if (mMainCamera == null)
            mMainCamera = Camera.Main != null ? Camera.Main : GetWorldCamera();
        if (mReflectionCamera != null || mMainCamera == null)
            return;
        mReflectionCamera = new SceneObject("reflection_camera").AddComponent<Camera>();
        mReflectionCamera.CopyFrom(mMainCamera);
        mReflectionCamera.Enabled = false;
        mReflectionCamera.CullingMask = Layers.Mask("Entity", "Ignore Projector", "Reflection");
        mReflectionCamera.DrawsShadows = false;
    }

    /// <summary>Stops the reflection and releases its camera and texture.</summary>
    public void Clear()
    {
        DestroyCamera();
        DestroyRenderTexture();
    }

    public void DestroyCamera()
    {
        EngineObject.Destroy(mReflectionCamera.OrNull()?.SceneObject);
        mReflectionCamera = null;
    }

    public void DestroyRenderTexture()
    {
        if (mRenderTexture == null)
            return;
        EngineObject.Destroy(mRenderTexture);
        mRenderTexture = null;
        mFade = 0;
        Graphics.SetGlobal(FADE_PROPERTY, 0);
        Graphics.SetGlobal(TEXTURE_PROPERTY, (Texture?)null);
    }

    /// <summary>Returns the matrix that reflects each point on a plane.</summary>
    /// <param name="plane">
    /// The factors (a, b, c, d) of the plane's equation a·x + b·y + c·z + d = 0, with a normal of length 1.
    /// </param>
    public static Matrix4x4 CalculateReflectionMatrix(Vector4 plane)
    {
        Vector4 p = plane * -2;
        return new(
            1 + p.X * plane.X, p.X * plane.Y, p.X * plane.Z, 0,
            p.Y * plane.X, 1 + p.Y * plane.Y, p.Y * plane.Z, 0,
            p.Z * plane.X, p.Z * plane.Y, 1 + p.Z * plane.Z, 0,
            p.W * plane.X, p.W * plane.Y, p.W * plane.Z, 1);
    }

    /// <summary>Converts a plane from the world to the space of a camera.</summary>
    /// <param name="sideSign">1 for the side to which the normal points, -1 for the other one.</param>
    public static Vector4 CameraSpacePlane(Camera cam, Vector3 pos, Vector3 normal, float sideSign, float clipPlaneOffset)
    {
        Matrix4x4 view = cam.View;
        Vector3 position = Vector3.Transform(pos + normal * clipPlaneOffset, view);
        Vector3 up = Vector3.Normalize(Vector3.TransformNormal(normal, view)) * sideSign;
        return new(up, -Vector3.Dot(position, up));
    }

    /// <summary>Returns a projection that has <paramref name="clipPlane"/> as its near plane.</summary>
    /// <param name="clipPlane">The plane in the camera's space.</param>
    /// <param name="sideSign">
    /// Must be negative for the engine's projections, whose depth goes from -1 to 1. Only the sign counts.
    /// </param>
    public static Matrix4x4 CalculateObliqueMatrix(Matrix4x4 projection, Vector4 clipPlane, float sideSign)
    {
        Matrix4x4.Invert(projection, out Matrix4x4 toView);
        // The far plane moves to the corner that is farthest behind the new near plane, so that nothing between them is
        // lost.
        Vector4 corner = Vector4.Transform(new Vector4(Sign(clipPlane.X), Sign(clipPlane.Y), 1, 1), toView);
        Vector4 scaledPlane = clipPlane * (2 / Vector4.Dot(clipPlane, corner));

        // A projection divides the depth (Z) by the distance (W). At the near plane, the result must be -1, so Z + W
        // must be 0 there. The scaled plane is 0 for all its points, so this is true if Z is the scaled plane minus W.
        // That is the negative sign. Only the column that calculates Z changes, so everything stays at its position on
        // the screen.
        float side = Sign(sideSign);
        projection.M13 = scaledPlane.X + side * projection.M14;
        projection.M23 = scaledPlane.Y + side * projection.M24;
        projection.M33 = scaledPlane.Z + side * projection.M34;
        projection.M43 = scaledPlane.W + side * projection.M44;
        return projection;
    }

    /// <summary>
    /// Returns the part of the screen that the water covers, rounded to whole pixels. 1 is the full width or height.
    /// </summary>
    private Rect GetScreenBounds(Camera camera, SceneObject water)
    {
        water.GetInChildren(mSurfaces, inactive: true);
        if (mSurfaces.Count == 0)
            return new(0, 0, 1, 1);
        mSurfaces.RemoveAll(surface => !surface.Enabled || !surface.SceneObject.ActiveInHierarchy);
        if (mSurfaces.Count == 0)
            return default;

        Bounds bounds = mSurfaces[0].Bounds;
        foreach (Renderer surface in mSurfaces)
            bounds = bounds.Union(surface.Bounds);

        Vector2 min = Vector2.One;
        Vector2 max = Vector2.Zero;
        Matrix4x4 toClipSpace = camera.View * camera.Projection;
        for (int corner = 0; corner < 4; corner++)
        {
            Vector4 from = GetCorner(corner);
            Vector4 to = GetCorner(corner + 1);
            bool isFromBehind = from.W < camera.Near;
            bool isToBehind = to.W < camera.Near;
            if (isFromBehind && isToBehind)
                continue;
            // If an edge continues behind the camera, use only the part in front of it.
            Include(isFromBehind ? MoveToNearPlane(from, to) : from);
            Include(isToBehind ? MoveToNearPlane(to, from) : to);
        }

        Vector2 size = new(mRenderTexture!.Width, mRenderTexture.Height);
        Vector2 margin = new(MARGIN);
        min = Vector2.Truncate(Vector2.Max(min - margin, default) * size) / size;
        max = Vector2.Truncate(Vector2.Min(max + margin, Vector2.One) * size) / size;
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);

        // Returns a corner of the upper side in clip space. Successive numbers are neighbouring corners, and 4 is the
        // first corner again.
        Vector4 GetCorner(int corner)
        {
            Vector3 side = corner switch
            {
                1 => new(1, 1, -1),
                2 => new(1, 1, 1),
                3 => new(-1, 1, 1),
                _ => new(-1, 1, -1),
            };
            return Vector4.Transform(new Vector4(bounds.Center + bounds.Extents * side, 1), toClipSpace);
        }

        Vector4 MoveToNearPlane(Vector4 behind, Vector4 inFront) =>
            Vector4.Lerp(behind, inFront, (camera.Near - behind.W) / (inFront.W - behind.W));

        void Include(Vector4 point)
        {
            Vector2 position = (point.AsVector2() / point.W + Vector2.One) / 2;
            min = Vector2.Min(min, position);
            max = Vector2.Max(max, position);
        }
    }

    /// <summary>Changes a projection so that a part of its image fills the whole image.</summary>
    private static Matrix4x4 ZoomTo(Matrix4x4 projection, Rect part)
    {
        Vector2 size = part.Size;
        // The part's center in clip space, where the image reaches from -1 to 1.
        Vector2 middle = part.Center * 2 - Vector2.One;
        return projection * new Matrix4x4(
            1 / size.X, 0, 0, 0,
            0, 1 / size.Y, 0, 0,
            0, 0, 1, 0,
            -middle.X / size.X, -middle.Y / size.Y, 0, 1);
    }

    /// <summary>Returns -1 for negative numbers, and 1 for all others, also for 0.</summary>
    private static float Sign(float value) => value < 0 ? -1 : 1;

    private static Camera? GetWorldCamera()
    {
        int ui = Layers.IndexOf("UI");
        foreach (Camera camera in Camera.All)
            if (camera.SceneObject.Layer != ui)
                return camera;
        return null;
    }
}
