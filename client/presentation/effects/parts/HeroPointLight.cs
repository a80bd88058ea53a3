using System.Numerics;
using Engine;

/// <summary>Makes the light on its object the one that the hero carries, which shaders know by name, as they do his place.</summary>
public sealed class HeroPointLight : Behaviour
{
    private const string KEYWORD = "HERO_POINT_LIGHT";

    private Light? mLight;

    /// <param name="light">None, or one that is off, for no such light.</param>
    public static void Show(Light? light)
    {
        bool isLit = light != null && light.Enabled && light.SceneObject.ActiveInHierarchy;
        if (isLit)
        {
            Transform place = light!.Transform;
            Graphics.SetGlobal("_HeroLightPos", new Vector4(place.Position, 0));
            Graphics.SetGlobal("_HeroPos", new Vector4((place.Parent.OrNull() ?? place).Position, 0));
            Graphics.SetGlobal("_HeroLightCol", light.Color);
            Graphics.SetGlobal("_HeroLightRangeSq", light.Range * light.Range);
            Graphics.SetGlobal("_HeroLightIntensity", light.Intensity);
            Graphics.SetGlobalKeyword(KEYWORD, new Bounds(place.Position, new Vector3(light.Range)));
        }
        else
        {
            Graphics.SetGlobalKeyword(KEYWORD, false);
        }
    }

    protected override void OnStart() => mLight = GetComponent<Light>();
    protected override void OnFrame() => Show(mLight);
}
