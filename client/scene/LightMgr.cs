using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Manages the light for entities, which shines in the camera's direction, and the hero's lantern. The lantern isn't
/// drawn as a normal light: shaders read its values from global properties.
/// </summary>
public sealed class LightMgr(SceneManager scene) : BaseMgr(scene, nameof(LightMgr))
{
    private const string entityLayer = "Entity";
    private const string groundNormalLayer = "GroundNormal";

    private Light? mRoleLight;
    private Light? mHeroPointLight;

    public override void OnAfter() => InitSceneLights();

    public override void OnLoop()
    {
        UpdateRoleLight();
        UpdateHeroPointLight();
    }

    /// <summary>
    /// Turns the lantern off in the shaders, because there is no hero any more. After a reconnect the hero gets a new
    /// lantern.
    /// </summary>
    public override void OnUninit() => HeroPointLight.UpdateShaders(null);

    /// <summary>
    /// Finds the light that shines on entities. Disables the lights that only shine on the ground, because the colours
    /// of the ground already include their light.
    /// </summary>
    public void InitSceneLights()
    {
        mRoleLight = null;
        foreach (Light light in Light.All)
        {
            if (LightContainsLayer(light, entityLayer))
                mRoleLight = light;
            // Turn off the lights for the ground, because its colours already include their light.
            else if (LightContainsLayer(light, groundNormalLayer))
                light.Enabled = false;
        }
    }

    public static bool LightContainsLayer(Light light, string layer)
    {
        int layerBit = 1 << Layers.IndexOf(layer);
        return (light.CullingMask & layerBit) != 0;
    }

    public void UpdateRoleLight()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (mRoleLight != null && camera != null)
            mRoleLight.Transform.Rotation = camera.Transform.Rotation;
    }

    public void UpdateHeroPointLight() => HeroPointLight.UpdateShaders(mHeroPointLight);

    /// <summary>Creates the hero's lantern, at the position that its template gives.</summary>
    public void AddHeroPointLight(SceneObject? hero)
    {
        SceneObject? lantern = hero == null ? null : ResourceHelper.LoadGoInstance(ResourceDefine.heroPointLightPath);
        if (lantern == null)
            return;

        // Destroy the old lantern. It is attached to the hero's former body, which returns to the pool and may be used
        // for another entity.
        EngineObject.Destroy(mHeroPointLight.OrNull()?.SceneObject);
        Vector3 offset = lantern.Transform.Position;
        lantern.Transform.SetParent(hero!.Transform);
        CommonHelper.ResetTransform(lantern.Transform);
        lantern.Transform.LocalPosition = offset;
        mHeroPointLight = lantern.GetComponent<Light>();
        // The light itself must not shine on any layer, because the shaders already add the lantern's light.
        if (mHeroPointLight != null)
            mHeroPointLight.CullingMask = 0;
    }
}
