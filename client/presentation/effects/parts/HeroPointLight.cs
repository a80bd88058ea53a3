using System.Numerics;
using Engine;

/// <summary>
/// Uses the light on the same object as the hero's lantern. Shaders read the lantern's values and the hero's position
/// from global properties.
/// </summary>
public sealed class HeroPointLight : Behaviour
{
    private const string KEYWORD = "HERO_POINT_LIGHT";

    private Light? mLight;

    /// <summary>Copies the values of the lantern to the shaders.</summary>
    /// <param name="light">The light of the lantern. If it is null or disabled, the shaders draw no lantern.</param>
    public static void UpdateShaders(Light? light)
    {
        bool isLit = light != null && light.Enabled && light.SceneObject.ActiveInHierarchy;
        if (isLit)
        {
            // The lantern is a child of the hero.
            Transform lantern = light!.Transform;
            Transform hero = lantern.Parent.OrNull() ?? lantern;
            Graphics.SetGlobal("_HeroLightPos", new Vector4(lantern.Position, 0));
            Graphics.SetGlobal("_HeroPos", new Vector4(hero.Position, 0));
            Graphics.SetGlobal("_HeroLightCol", light.Color);
            Graphics.SetGlobal("_HeroLightRangeSq", light.Range * light.Range);
            Graphics.SetGlobal("_HeroLightIntensity", light.Intensity);
            // Only the surroundings of the lantern need the shaders with its light. The others are faster.
            Graphics.SetGlobalKeyword(KEYWORD, new Bounds(lantern.Position, new Vector3(light.Range)));
        }
        else
        {
            Graphics.SetGlobalKeyword(KEYWORD, false);
        }
    }

    protected override void OnStart() => mLight = GetComponent<Light>();
    protected override void OnFrame() => UpdateShaders(mLight);
}
