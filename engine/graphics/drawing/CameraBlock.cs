using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The first two directional lights on a layer, laid out like "_Suns" in engine.glsl. Missing lights are black.
/// </summary>
internal record struct Suns(Vector4 FirstDirection, Vector4 FirstColor, Vector4 SecondDirection, Vector4 SecondColor);

/// <summary>
/// The values that every shader receives while a camera draws. The layout must match "EngineCamera" in engine.glsl,
/// which also explains the components of each vector.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
internal struct CameraBlock
{
    public const int MAX_LIGHTS = 16;

    /// <summary>The height of the glowing part of the horizon, as the y component of its direction.</summary>
    private const float GLOW_HEIGHT = 0.1f;

    public Matrix4x4 ViewProjection, View, Projection;
    public Vector4 Position, Forward, Clip, Screen, Time, Ambient, FogColor, FogRange, Dawn, DawnColor, LightCount;
    public Lights LightPositions, LightColors;
    public Masks LightMasks;
    /// <summary>
    /// The matrix from world space to the fine part of the shadow map, in which coordinates go from 0 to 1.
    /// </summary>
    public Matrix4x4 ShadowMatrix;
    /// <summary>
    /// <see cref="ShadowRest"/> converts coordinates in the fine part of the shadow map to the coarse part: x and y are
    /// the scale, z and w the offset. <see cref="ShadowStep"/> is the width of a pixel in the fine part: x in metres, y
    /// as a fraction of the part's width.
    /// </summary>
    public Vector4 ShadowRest, ShadowStep;

    [InlineArray(MAX_LIGHTS)]
    public struct Lights { private Vector4 mFirst; }

    /// <summary>The layers on which each light shines. In GLSL, each element takes the room of four numbers.</summary>
    [InlineArray(MAX_LIGHTS)]
    public struct Masks { private (int Layers, int, int, int) mFirst; }

    /// <summary>
    /// Returns the values for drawing without a camera. Positions then go from -1 to 1 across the target.
    /// </summary>
    public static CameraBlock CreateFlat(int width, int height)
    {
        var block = new CameraBlock
        {
            ViewProjection = Matrix4x4.Identity,
            View = Matrix4x4.Identity,
            Projection = Matrix4x4.Identity,
            // The direction along the z axis, and 1 for an orthographic camera.
            Forward = new(0, 0, 1, 1),
            // The nearest and the farthest depth.
            Clip = new(-1, 1, 0, 0),
        };
        block.SetCommonValues(width, height);
        // Switch off the fog.
        block.FogRange = default;
        return block;
    }

    /// <param name="shadowLight">
    /// The light for which the shadow map is drawn. It becomes the first light. Null if there are no shadows.
    /// </param>
    public static CameraBlock Create(Camera camera, in Matrix4x4 view, in Matrix4x4 projection, int width, int height,
        Light? shadowLight = null)
    {
        Matrix4x4.Invert(view, out Matrix4x4 toWorld);
        var block = new CameraBlock
        {
            ViewProjection = view * projection,
            View = view,
            Projection = projection,
            Position = new(toWorld.Translation, 1),
            // In the camera's space, the camera looks along the negative z axis. The fourth component is 1 if the
            // camera is orthographic.
            Forward = new(-toWorld.M31, -toWorld.M32, -toWorld.M33, projection.M34 == 0 ? 1 : 0),
            Clip = new(camera.Near, camera.Far, 0, 0),
        };
        block.SetCommonValues(width, height);
        block.AddLights(camera.CullingMask, shadowLight);
        // If the fog has no glow colour, it glows below the sun. The sun is the light that causes the shadows or,
        // without shadows, a directional light that shines on all layers.
        if (Graphics.FogGlow.A > 0)
        {
            block.SetFogGlow();
            return block;
        }
        Light? sun = shadowLight ?? Light.Active.Find(IsSun);
        if (sun is not null)
            block.SetSunGlow(sun);
        return block;
    }

    /// <summary>
    /// Returns the size of the target in the form that shaders expect: width, height and the reciprocals of both.
    /// </summary>
    public static Vector4 CreateScreenVector(int width, int height) => new(width, height, 1f / width, 1f / height);

    private static bool IsSun(Light light) =>
        light.Kind == LightKind.Directional && light.CullingMask == -1 && light.Enabled && light.Intensity > 0;

    /// <summary>Returns the first two directional lights that shine on a layer.</summary>
    public readonly Suns GetSuns(int layer)
    {
        Suns suns = default;
        float directionalCount = LightCount.Y;
        for (int i = 0; i < directionalCount; i++)
        {
            bool isOnLayer = (LightMasks[i].Layers & 1 << layer) != 0;
            if (!isOnLayer)
                continue;
            bool hasFirstSun = suns.FirstColor != default;
            if (hasFirstSun)
            {
                suns.SecondDirection = LightPositions[i];
                suns.SecondColor = LightColors[i];
                break;
            }
            // Only the first light of all can have a shadow map. LightCount.Z is 1 then.
            float hasShadows = i == 0 ? LightCount.Z : 0;
            suns.FirstDirection = LightPositions[i] with { W = hasShadows };
            suns.FirstColor = LightColors[i];
        }
        return suns;
    }

    private void SetCommonValues(int width, int height)
    {
        Screen = CreateScreenVector(width, height);
        Time = new((float)Engine.Time.ExactNow, Engine.Time.Delta, (float)Engine.Time.RealNow, Engine.Time.RealDelta);
        Ambient = ToVector(Graphics.Ambient);
        FogColor = ToVector(Graphics.FogColor);
        // Shaders receive 0 for no fog, and the fog modes as numbers from 1.
        float mode = Graphics.Fog ? 1 + (int)Graphics.FogMode : 0;
        FogRange = new(mode, Graphics.FogStart, Graphics.FogEnd, Graphics.FogDensity);
    }

    private void SetFogGlow()
    {
        (float x, float z) = MathF.SinCos(Graphics.FogGlowTurn * (MathF.PI / 180));
        Dawn = new(Vector3.Normalize(new(x, GLOW_HEIGHT, z)), Graphics.FogGlow.A);
        DawnColor = ToVector(Graphics.FogGlow);
    }

    /// <summary>Makes the horizon below the sun glow in a pale shade of the sunlight.</summary>
    private void SetSunGlow(Light sun)
    {
        const float STRENGTH = 0.85f, SATURATION = 0.45f, BRIGHTNESS = 0.96f;
        Vector3 toSun = -sun.Transform.Forward;
        Vector4 color = ToVector(sun.Color);
        float brightest = Math.Max(Math.Max(color.X, color.Y), Math.Max(color.Z, 0.01f));
        Dawn = new(Vector3.Normalize(toSun with { Y = GLOW_HEIGHT }), STRENGTH);
        DawnColor = Vector4.Lerp(Vector4.One, color / brightest, SATURATION) * BRIGHTNESS;
    }

    /// <summary>
    /// Adds the light with shadows first, then the other directional lights, then the nearest point lights, until the
    /// limit is reached.
    /// </summary>
    private void AddLights(int layers, Light? shadowLight)
    {
        // The lights are sorted by their distance. These values are lower than any real distance.
        const float SHADOW_LIGHT_DISTANCE = -2, DIRECTIONAL_DISTANCE = -1;

        var position = new Vector3(Position.X, Position.Y, Position.Z);
        Span<float> distances = stackalloc float[MAX_LIGHTS];
        int count = 0, directionalCount = 0;
        foreach (Light light in Light.Active)
        {
            if (!light.Enabled || light.Intensity <= 0 || (light.CullingMask & layers) == 0)
                continue;
            bool isDirectional = light.Kind == LightKind.Directional;
            Vector3 lightPosition = light.Transform.Position;
            float distance = isDirectional
                ? DIRECTIONAL_DISTANCE
                : Math.Max(0, Vector3.Distance(position, lightPosition) - light.Range);
            if (ReferenceEquals(light, shadowLight))
                distance = SHADOW_LIGHT_DISTANCE;
            // Find the position of this light in the list. Ignore it if the list is full of nearer lights.
            int index = count;
            while (index > 0 && distances[index - 1] > distance)
                index--;
            if (index == MAX_LIGHTS)
                continue;

            // Move the lights behind this one. If the list is full, the last light drops out.
            if (count < MAX_LIGHTS)
                count++;
            for (int i = count - 1; i > index; i--)
            {
                distances[i] = distances[i - 1];
                LightPositions[i] = LightPositions[i - 1];
                LightColors[i] = LightColors[i - 1];
                LightMasks[i] = LightMasks[i - 1];
            }
            distances[index] = distance;
            if (isDirectional)
                directionalCount++;
            LightPositions[index] = isDirectional ? new(-light.Transform.Forward, 0) : new(lightPosition, 1);
            LightColors[index] = ToVector(light.Color * light.Intensity) with { W = light.Range };
            LightMasks[index] = (light.CullingMask, 0, 0, 0);
        }
        LightCount = new(count, Math.Min(directionalCount, MAX_LIGHTS), shadowLight is null ? 0 : 1, 0);
    }

    private static Vector4 ToVector(Color c) => new(c.R, c.G, c.B, c.A);
}
