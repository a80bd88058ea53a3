using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The first two far lights on a layer, as "_Suns" in engine.glsl; black where there are fewer.</summary>
internal record struct Suns(Vector4 FirstDirection, Vector4 FirstColor, Vector4 SecondDirection, Vector4 SecondColor);

/// <summary>What every shader knows while a camera draws; laid out as "EngineCamera" in engine.glsl.</summary>
[StructLayout(LayoutKind.Sequential)]
internal struct CameraBlock
{
    public const int MAX_LIGHTS = 16;

    public Matrix4x4 ViewProjection, View, Projection;
    public Vector4 Position, Forward, Clip, Screen, Time, Ambient, FogColor, FogRange, Dawn, DawnColor, LightCount;
    public Lights LightPositions, LightColors;
    public Masks LightMasks;
    /// <summary>From the world into the fine part of the shadow map, each axis from 0 to 1.</summary>
    public Matrix4x4 ShadowMatrix;
    /// <summary>
    /// From there into the other part: scale and offset. Then the size of the fine part's pixels in the world and in the
    /// part.
    /// </summary>
    public Vector4 ShadowRest, ShadowStep;

    [InlineArray(MAX_LIGHTS)]
    public struct Lights { private Vector4 mFirst; }

    [InlineArray(MAX_LIGHTS)]
    public struct Masks { private (int Layers, int, int, int) mFirst; }

    /// <summary>For drawing that isn't a camera's: positions are the target's corners, from -1 to 1.</summary>
    public static CameraBlock Flat(int width, int height)
    {
        var block = new CameraBlock
        {
            ViewProjection = Matrix4x4.Identity,
            View = Matrix4x4.Identity,
            Projection = Matrix4x4.Identity,
            Forward = new(0, 0, 1, 1),
            Clip = new(-1, 1, 0, 0),
        };
        block.SetCommon(width, height);
        block.FogRange = default;
        return block;
    }

    /// <param name="shadowLight">The one that the shadow map belongs to; it becomes the first.</param>
    public static CameraBlock Of(Camera camera, in Matrix4x4 view, in Matrix4x4 projection, int width, int height,
        Light? shadowLight = null)
    {
        Matrix4x4.Invert(view, out Matrix4x4 toWorld);
        var block = new CameraBlock
        {
            ViewProjection = view * projection,
            View = view,
            Projection = projection,
            Position = new(toWorld.Translation, 1),
            // The view space looks along its negative z axis.
            Forward = new(-toWorld.M31, -toWorld.M32, -toWorld.M33, projection.M34 == 0 ? 1 : 0),
            Clip = new(camera.Near, camera.Far, 0, 0),
        };
        block.SetCommon(width, height);
        block.AddLights(camera.CullingMask, shadowLight);
        // The sun is the light that shines on everything, whether it throws shadows or not.
        if (Graphics.FogGlow.A > 0)
            block.SetGlow();
        else if ((shadowLight ?? Light.Active.Find(IsSun)) is { } sun)
            block.SetDawn(sun);
        return block;
    }

    /// <summary>The size of the target, as shaders have it.</summary>
    public static Vector4 ScreenOf(int width, int height) => new(width, height, 1f / width, 1f / height);

    private static bool IsSun(Light light) =>
        light.Kind == LightKind.Directional && light.CullingMask == -1 && light.Enabled && light.Intensity > 0;

    public readonly Suns SunsOn(int layer)
    {
        Suns suns = default;
        for (int i = 0; i < LightCount.Y; i++)
        {
            if ((LightMasks[i].Layers & 1 << layer) == 0)
                continue;
            if (suns.FirstColor != default)
            {
                (suns.SecondDirection, suns.SecondColor) = (LightPositions[i], LightColors[i]);
                break;
            }
            float shadows = i == 0 ? LightCount.Z : 0;
            (suns.FirstDirection, suns.FirstColor) = (LightPositions[i] with { W = shadows }, LightColors[i]);
        }
        return suns;
    }

    private void SetCommon(int width, int height)
    {
        Screen = ScreenOf(width, height);
        Time = new((float)Engine.Time.ExactNow, Engine.Time.Delta, (float)Engine.Time.RealNow, Engine.Time.RealDelta);
        Ambient = Numbers(Graphics.Ambient);
        FogColor = Numbers(Graphics.FogColor);
        float mode = Graphics.Fog ? 1 + (int)Graphics.FogMode : 0;
        FogRange = new(mode, Graphics.FogStart, Graphics.FogEnd, Graphics.FogDensity);
    }

    private void SetGlow()
    {
        (float x, float z) = MathF.SinCos(Graphics.FogGlowTurn * (MathF.PI / 180));
        Dawn = new(Vector3.Normalize(new(x, 0.1f, z)), Graphics.FogGlow.A);
        DawnColor = Numbers(Graphics.FogGlow);
    }

    /// <summary>Lets the horizon under the sun glow in a pale shade of its light.</summary>
    private void SetDawn(Light sun)
    {
        Vector3 toSun = -sun.Transform.Forward;
        Vector4 color = Numbers(sun.Color);
        float brightest = Math.Max(Math.Max(color.X, color.Y), Math.Max(color.Z, 0.01f));
        Dawn = new(Vector3.Normalize(toSun with { Y = 0.1f }), 0.85f);
        DawnColor = Vector4.Lerp(Vector4.One, color / brightest, 0.45f) * 0.96f;
    }

    /// <summary>Far lights first, then the nearest others, as many as there is room for.</summary>
    private void AddLights(int layers, Light? shadowLight)
    {
        var position = new Vector3(Position.X, Position.Y, Position.Z);
        Span<float> distances = stackalloc float[MAX_LIGHTS];
        int count = 0, farCount = 0;
        foreach (Light light in Light.Active)
        {
            if (!light.Enabled || light.Intensity <= 0 || (light.CullingMask & layers) == 0)
                continue;
            bool isFar = light.Kind == LightKind.Directional;
            Vector3 place = light.Transform.Position;
            float distance = isFar ? -1 : Math.Max(0, Vector3.Distance(position, place) - light.Range);
            if (ReferenceEquals(light, shadowLight))
                distance = -2;
            int at = count;
            while (at > 0 && distances[at - 1] > distance)
                at--;
            if (at == MAX_LIGHTS)
                continue;

            if (count < MAX_LIGHTS)
                count++;
            for (int i = count - 1; i > at; i--)
            {
                distances[i] = distances[i - 1];
                LightPositions[i] = LightPositions[i - 1];
                LightColors[i] = LightColors[i - 1];
                LightMasks[i] = LightMasks[i - 1];
            }
            distances[at] = distance;
            if (isFar)
                farCount++;
            LightPositions[at] = isFar ? new(-light.Transform.Forward, 0) : new(place, 1);
            LightColors[at] = Numbers(light.Color * light.Intensity) with { W = light.Range };
            LightMasks[at] = (light.CullingMask, 0, 0, 0);
        }
        LightCount = new(count, Math.Min(farCount, MAX_LIGHTS), shadowLight is null ? 0 : 1, 0);
    }

    private static Vector4 Numbers(Color c) => new(c.R, c.G, c.B, c.A);
}
