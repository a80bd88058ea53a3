using System.Globalization;

namespace Engine;

/// <summary>
/// Bits of a shader variant that the engine sets by itself, after the bits for keywords. Each combination is compiled
/// as a separate variant, so that fog and lamps take no time in scenes without them.
/// </summary>
internal static class ShaderFeatures
{
    public const int MAX_KEYWORDS = 24;
    public const uint SKINNED = 1u << MAX_KEYWORDS, LIGHT_MAP = 2u << MAX_KEYWORDS, NEAR_LIGHTS = 4u << MAX_KEYWORDS;
    public const uint SHADOWS = 8u << MAX_KEYWORDS;
    /// <summary>Set if a second directional light shines on the object's layer.</summary>
    public const uint SECOND_SUN = 64u << MAX_KEYWORDS;
    /// <summary>The position of two bits for the fog: 0 for none, or the number of the fog mode plus 1.</summary>
    private const int FOG_SHIFT = MAX_KEYWORDS + 4;
    private const uint FOG_MASK = 3;

    /// <summary>Returns the features that everything in a camera's view needs: fog, point lights and shadows.</summary>
    public static uint GetForView(in CameraBlock block)
    {
        // In this vector, the kind of fog comes before its range. 0 stands for no fog.
        uint kindOfFog = (uint)block.FogRange.X;
        uint features = kindOfFog << FOG_SHIFT;
        float lightCount = block.LightCount.X, directionalLightCount = block.LightCount.Y;
        if (lightCount > directionalLightCount)
            features |= NEAR_LIGHTS;
        bool hasShadows = block.LightCount.Z > 0;
        if (hasShadows)
            features |= SHADOWS;
        return features;
    }

    /// <summary>
    /// Returns all combinations of features that the open scene may need, before a camera has drawn it. There are
    /// several, because only some objects are near a shadow or on a layer with two directional lights.
    /// </summary>
    public static uint[] GetPossibleCombinations()
    {
        uint always = Graphics.Fog ? (uint)Graphics.FogMode + 1 << FOG_SHIFT : 0;
        // Features that only some objects need, because they are near a shadow or on a layer with two directional lights.
        uint sometimes = 0;
        int directionalCount = 0;
        foreach (Light light in Light.Active)
        {
            // A light without layers shines on nothing. It only marks a position and a colour.
            if (light.CullingMask == 0)
                continue;
            if (light.Kind == LightKind.Point)
            {
                always |= NEAR_LIGHTS;
                continue;
            }
            directionalCount++;
            if (light.Shadows)
                sometimes |= SHADOWS;
        }
        if (directionalCount >= 2)
            sometimes |= SECOND_SUN;

        uint[] combinations = [0, SHADOWS, SECOND_SUN, SHADOWS | SECOND_SUN];
        IEnumerable<uint> possible = combinations.Where(features => (features & ~sometimes) == 0);
        return [.. possible.Select(features => features | always)];
    }

    /// <summary>Returns the definitions that tell a shader which features are set.</summary>
    public static string GetDefines(uint variant)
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
        uint fog = variant >> FOG_SHIFT & FOG_MASK;
        return fog == 0 ? text : string.Create(CultureInfo.InvariantCulture, $"{text}#define FOG {fog}\n");
    }
}
