namespace Engine;

/// <summary>
/// The solid world as the sun sees it, around the place where the camera looks. It is drawn anew only when something in
/// it moved or the camera came a good way on, so that shadows of a still scene cost next to nothing.
/// </summary>
internal static class ShadowMap
{
    private const int SIZE = 2048;
    /// <summary>Half the width of what it covers, the steps in which it follows the camera, how deep it looks.</summary>
    private const float REACH = 40, STEP = 8, DEPTH = 150;

    private static readonly DrawList mList = new();
    private static GpuTarget? mTarget;
    private static (long Stamp, Matrix4x4 View) mDrawn;

    /// <summary>From the world into the map, each axis from 0 to 1.</summary>
    public static Matrix4x4 Matrix { get; private set; }

    /// <summary>Brings the map up to date for a camera.</summary>
    /// <returns>The light that it belongs to; null where none wants shadows.</returns>
    public static Light? Draw(Camera camera, in Matrix4x4 view)
    {
        Light? light = FindLight(camera.CullingMask);
        Shader? shader = light is null ? null : Shader.Find("Engine/Shadow");
        if (light is null || shader is null)
            return null;

        Matrix4x4 lightView = ViewOf(light, FocusOf(view));
        Matrix4x4 projection = Matrix4x4.CreateScale(1 / REACH, 1 / REACH, -1 / DEPTH);
        Matrix4x4 toMap = lightView * projection;
        mList.Begin(default, light.Transform.Forward, orthographic: true, shader);
        int layers = light.ShadowMask & light.CullingMask & camera.CullingMask;
        long stamp = Renderers.CollectCasters(camera, layers, new Frustum(toMap), mList);
        Matrix = toMap * Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(0.5f, 0.5f, 0.5f);

        bool isLost = mTarget is null or { IsLost: true };
        if (isLost || mDrawn != (stamp, lightView))
            Redraw(toMap);
        mDrawn = (stamp, lightView);
        Gpu.BindTexture(ShaderProgram.SHADOW_UNIT, mTarget!.Depth.Name);
        return light;
    }

    private static void Redraw(in Matrix4x4 toMap)
    {
        if (mTarget is null or { IsLost: true })
        {
            mTarget = new GpuTarget(SIZE, SIZE, depth: true, highRange: false, smooth: false);
            mTarget.Depth.CompareDepth();
        }
        mTarget.BindForDrawing();
        Gpu.SetViewport(0, 0, SIZE, SIZE);
        Gpu.SetScissor(null);
        Gpu.Clear(depth: true, color: false, default);
        CameraBlock block = CameraBlock.Flat(SIZE, SIZE);
        block.ViewProjection = toMap;
        CameraRenderer.Use(block);
        mList.Sort();
        mList.Upload();
        mList.Draw(0, SortKey.FIRST_TRANSPARENT);
    }

    private static Light? FindLight(int layers)
    {
        foreach (Light light in Light.Active)
        {
            if (!light.Shadows || light.Kind != LightKind.Directional)
                continue;
            if (light.Enabled && light.Intensity > 0 && (light.CullingMask & layers) != 0)
                return light;
        }
        return null;
    }

    /// <summary>A place in front of the camera, which covers more of what it sees than one around it.</summary>
    private static Vector3 FocusOf(in Matrix4x4 view)
    {
        Matrix4x4.Invert(view, out Matrix4x4 toWorld);
        return toWorld.Translation - new Vector3(toWorld.M31, toWorld.M32, toWorld.M33) * (REACH * 0.6f);
    }

    /// <summary>The light's view moves in steps, so that the map lasts a while and shadows don't crawl.</summary>
    private static Matrix4x4 ViewOf(Light light, Vector3 focus)
    {
        Matrix4x4 turn = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(light.Transform.Rotation));
        Vector3 place = Vector3.Transform(focus, turn);
        place = Vector3.Round(place / STEP) * STEP;
        return turn * Matrix4x4.CreateTranslation(-place) * Matrix4x4.CreateScale(1, 1, -1);
    }
}
