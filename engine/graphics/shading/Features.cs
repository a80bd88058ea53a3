using System.Globalization;

namespace Engine;

/// <summary>
/// What the engine itself asks of a shader's variant, in the bits above the keywords. Decided when compiling rather
/// than while drawing, so that a clear day pays nothing for fog and lamps.
/// </summary>
internal static class Features
{
    public const int KEYWORDS = 24;
    public const uint SKINNED = 1u << KEYWORDS, LIGHT_MAP = 2u << KEYWORDS, NEAR_LIGHTS = 4u << KEYWORDS;
    public const uint SHADOWS = 8u << KEYWORDS;
    /// <summary>A second far light shines on the object's layer.</summary>
    public const uint SECOND_SUN = 64u << KEYWORDS;
    private const int FOG_SHIFT = KEYWORDS + 4;
    private const uint FOG = 3;

    /// <summary>What a camera's surroundings ask for.</summary>
    public static uint Of(in CameraBlock block) =>
        (uint)block.FogRange.X << FOG_SHIFT
        | (block.LightCount.X > block.LightCount.Y ? NEAR_LIGHTS : 0)
        | (block.LightCount.Z > 0 ? SHADOWS : 0);

    /// <summary>
    /// What the open scene will ask for, before a camera has looked at it: all combinations in which something may be drawn
    /// there, for only some things lie near a shadow, or on a layer of two suns.
    /// </summary>
    public static uint[] OfScene()
    {
        uint always = Graphics.Fog ? (uint)Graphics.FogMode + 1 << FOG_SHIFT : 0, sometimes = 0;
        int suns = 0;
        foreach (Light light in Light.Active)
        {
            // A light of no layer stands only for the place and colour of one.
            if (light.CullingMask == 0)
                continue;
            if (light.Kind == LightKind.Point)
                always |= NEAR_LIGHTS;
            else if (light.Shadows)
                sometimes |= SHADOWS;
            if (light.Kind == LightKind.Directional && ++suns == 2)
                sometimes |= SECOND_SUN;
        }
        uint[] all = [0, SHADOWS, SECOND_SUN, SHADOWS | SECOND_SUN];
        return [.. all.Where(some => (some & ~sometimes) == 0).Select(some => some | always)];
    }

    public static string Defines(uint variant)
    {
        string text = "";
        if ((variant & SKINNED) != 0)
            text += "#define SKINNED\n";
        if ((variant & LIGHT_MAP) != 0)
            text += "#define LIGHT_MAP\n";
        if ((variant & NEAR_LIGHTS) != 0)
            text += "#define NEAR_LIGHTS\n";
        if ((variant & SHADOWS) != 0)
            text += "#define SHADOWS\n";
        if ((variant & SECOND_SUN) != 0)
            text += "#define SECOND_SUN\n";
        uint fog = variant >> FOG_SHIFT & FOG;
        return fog == 0 ? text : string.Create(CultureInfo.InvariantCulture, $"{text}#define FOG {fog}\n");
    }
}
