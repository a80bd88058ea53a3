using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Draws what a level plane mirrors of the main camera's view. Shaders find it as "_ReflectionEffectTex": a place on the
/// plane mirrors what lies at the same place of that picture. "_ReflectionEffectFade" grows from 0 to 1 while it is new.
/// </summary>
public sealed class PlanarMirror
{
    private const string TEXTURE = "_ReflectionEffectTex";
    private const string FADE = "_ReflectionEffectFade";
    private const float FADE_TIME = 0.5f;
    /// <summary>Waves show what lies beside their place, by up to such a part of the picture.</summary>
    private const float MARGIN = 0.03f;

    private readonly List<Renderer> mSurfaces = [];
    private RenderTexture? mRenderTexture;
    private Camera? mReflectionCamera;
    private Camera? mMainCamera;
    private float mFade;
    /// <summary>What the main camera saw when it was last drawn.</summary>
    private Matrix4x4 mSeen;

    /// <param name="water">Lies on the plane. Where it has surfaces, or its children have, only what these mirror is drawn.</param>
    /// <param name="offset">Metres by which the mirror lies above it. What is below isn't drawn.</param>
    /// <returns>False without a main camera.</returns>
    public bool Render(SceneObject water, float offset)
    {
        CheckCameraAndRenderTex();
        if (mReflectionCamera == null || mMainCamera == null)
            return false;
        // In a blurred picture, as behind the menu, nobody sees what moves in the water.
        Matrix4x4 sight = mMainCamera.View * mMainCamera.Projection;
        if (mMainCamera.Coarseness > 1 && mFade >= 1 && sight == mSeen)
            return true;
        mSeen = sight;
        Rect window = FindWindow(mMainCamera, water);
        if (window.Width <= 0 || window.Height <= 0)
            return true;
        Vector3 normal = Vector3.UnitY, place = water.Transform.Position;
        Matrix4x4 mirror = CalculateReflectionMatrix(new(normal, -Vector3.Dot(normal, place) - offset));
        Transform eye = mMainCamera.Transform, seen = mReflectionCamera.Transform;
        Vector3 angles = eye.EulerAngles;
        seen.Position = Vector3.Transform(eye.Position, mirror);
        seen.EulerAngles = new(0, angles.Y, angles.Z);
        mReflectionCamera.View = mirror * mMainCamera.View;
        Vector4 clip = CameraSpacePlane(mReflectionCamera, place, normal, 1, offset);
        mReflectionCamera.Viewport = window;
        mReflectionCamera.Projection = CalculateObliqueMatrix(CutOut(mMainCamera.Projection, window), clip, -1);
        mReflectionCamera.Target = mRenderTexture;
        bool wasInverted = Graphics.InvertCulling;
        Graphics.InvertCulling = !wasInverted;
        try
        {
            mReflectionCamera.Render();
        }
        finally
        {
            Graphics.InvertCulling = wasInverted;
            seen.Position = eye.Position;
        }
        mFade = Math.Min(mFade + Time.Delta / FADE_TIME, 1);
        Graphics.SetGlobal(FADE, mFade);
        Graphics.SetGlobal(TEXTURE, mRenderTexture);
        return true;
    }

    public void CheckCameraAndRenderTex()
    {
        (int width, int height) = Graphics.Bearable(Screen.Width, Screen.Height);
        if (mRenderTexture == null)
            CreateRenderTexture();
        else if ((mRenderTexture.Width, mRenderTexture.Height) != (width, height))
            ReplaceRenderTexture(width, height);
        CheckCamera();
    }

    /// <summary>As large as the screen is now.</summary>
    public void CreateRenderTexture()
    {
        DestroyRenderTexture();
        (int width, int height) = Graphics.Bearable(Screen.Width, Screen.Height);
        ReplaceRenderTexture(width, height);
    }

    /// <summary>What it mirrors doesn't come out of nothing again.</summary>
    private void ReplaceRenderTexture(int width, int height)
    {
        EngineObject.Destroy(mRenderTexture);
        mRenderTexture = new RenderTexture(width, height) { Name = "ReflectionEffect RT" };
        mSeen = default;
    }

    public void CheckCamera()
    {
        if (mMainCamera == null)
            mMainCamera = Camera.Main != null ? Camera.Main : FindWorldCamera();
        if (mReflectionCamera != null || mMainCamera == null)
            return;
        mReflectionCamera = new SceneObject("reflection_camera").AddComponent<Camera>();
        mReflectionCamera.CopyFrom(mMainCamera);
        mReflectionCamera.Enabled = false;
        mReflectionCamera.CullingMask = Layers.Mask("Entity", "Ignore Projector", "Reflection");
        mReflectionCamera.DrawsShadows = false;
    }

    /// <summary>Nothing is mirrored from now on.</summary>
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
        Graphics.SetGlobal(FADE, 0);
        Graphics.SetGlobal(TEXTURE, (Texture?)null);
    }

    /// <summary>Takes every point to its place behind the mirror.</summary>
    /// <param name="plane">Its normal and its distance: a·x + b·y + c·z + d is 0 for its points.</param>
    public static Matrix4x4 CalculateReflectionMatrix(Vector4 plane)
    {
        Vector4 p = plane * -2;
        return new(
            1 + p.X * plane.X, p.X * plane.Y, p.X * plane.Z, 0,
            p.Y * plane.X, 1 + p.Y * plane.Y, p.Y * plane.Z, 0,
            p.Z * plane.X, p.Z * plane.Y, 1 + p.Z * plane.Z, 0,
            p.W * plane.X, p.W * plane.Y, p.W * plane.Z, 1);
    }

    /// <summary>A plane of the world as the camera sees it.</summary>
    /// <param name="sideSign">-1 for the other side of the plane.</param>
    public static Vector4 CameraSpacePlane(Camera cam, Vector3 pos, Vector3 normal, float sideSign, float clipPlaneOffset)
    {
        Matrix4x4 view = cam.View;
        Vector3 place = Vector3.Transform(pos + normal * clipPlaneOffset, view);
        Vector3 up = Vector3.Normalize(Vector3.TransformNormal(normal, view)) * sideSign;
        return new(up, -Vector3.Dot(place, up));
    }

    /// <summary>The same view, which begins at a plane in place of the near one.</summary>
    /// <param name="clipPlane">In the camera's space.</param>
    public static Matrix4x4 CalculateObliqueMatrix(Matrix4x4 projection, Vector4 clipPlane, float sideSign)
    {
        Matrix4x4.Invert(projection, out Matrix4x4 toView);
        // The far plane goes through the corner that lies deepest behind the new one, so that nothing is lost.
        Vector4 corner = Vector4.Transform(new Vector4(Sign(clipPlane.X), Sign(clipPlane.Y), 1, 1), toView);
        Vector4 c = clipPlane * (2 / Vector4.Dot(clipPlane, corner));
        float side = Sign(sideSign);
        projection.M13 = c.X + side * projection.M14;
        projection.M23 = c.Y + side * projection.M24;
        projection.M33 = c.Z + side * projection.M34;
        projection.M43 = c.W + side * projection.M44;
        return projection;
    }

    /// <summary>The part of the picture in which the water lies, in whole pixels.</summary>
    private Rect FindWindow(Camera eye, SceneObject water)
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
        Vector2 least = Vector2.One, most = Vector2.Zero;
        Matrix4x4 toPicture = eye.View * eye.Projection;
        for (int corner = 0; corner < 4; corner++)
        {
            Vector4 from = See(corner), to = See(corner + 1);
            // Of a side that goes on behind the camera, the part before it counts.
            if (from.W < eye.Near && to.W < eye.Near)
                continue;
            Take(from.W < eye.Near ? Vector4.Lerp(from, to, (eye.Near - from.W) / (to.W - from.W)) : from);
            Take(to.W < eye.Near ? Vector4.Lerp(to, from, (eye.Near - to.W) / (from.W - to.W)) : to);
        }
        Vector2 size = new(mRenderTexture!.Width, mRenderTexture.Height), margin = new(MARGIN);
        least = Vector2.Truncate(Vector2.Max(least - margin, default) * size) / size;
        most = Vector2.Truncate(Vector2.Min(most + margin, Vector2.One) * size) / size;
        return new(least.X, least.Y, most.X - least.X, most.Y - least.Y);

        // Its upper side's corners, one after the other.
        Vector4 See(int corner)
        {
            var side = new Vector3((corner + 1) / 2 % 2 * 2 - 1, 1, corner / 2 % 2 * 2 - 1);
            return Vector4.Transform(new Vector4(bounds.Center + bounds.Extents * side, 1), toPicture);
        }

        void Take(Vector4 point)
        {
            Vector2 seen = (point.AsVector2() / point.W + Vector2.One) / 2;
            (least, most) = (Vector2.Min(least, seen), Vector2.Max(most, seen));
        }
    }

    /// <summary>Lets a part of the picture fill all of it.</summary>
    private static Matrix4x4 CutOut(Matrix4x4 projection, Rect part)
    {
        Vector2 size = part.Size, middle = part.Center * 2 - Vector2.One;
        return projection * new Matrix4x4(
            1 / size.X, 0, 0, 0, 0, 1 / size.Y, 0, 0, 0, 0, 1, 0, -middle.X / size.X, -middle.Y / size.Y, 0, 1);
    }

    private static float Sign(float value) => value < 0 ? -1 : 1;

    private static Camera? FindWorldCamera()
    {
        int ui = Layers.IndexOf("UI");
        foreach (Camera camera in Camera.All)
            if (camera.SceneObject.Layer != ui)
                return camera;
        return null;
    }
}
