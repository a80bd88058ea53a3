using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Lights the people of a scene: a light of theirs alone shines along the camera's view, and a lantern goes with the hero.
/// Shaders know the lantern by global values; as a light it lights nothing.
/// </summary>
public sealed class LightMgr(SceneManager scene) : BaseMgr(scene, nameof(LightMgr))
{
    private const string entityLayer = "Entity";
    private const string groundNormalLayer = "GroundNormal";
    private const int LAYERS = 32;

    private Light? mRoleLight;
    private Light? mHeroPointLight;

    public override void OnAfter() => InitSceneLights();

    public override void OnLoop()
    {
        UpdateRoleLight();
        UpdateHeroPointLight();
    }

    /// <summary>Where there is no hero, there is no lantern. After a reconnect he has it again.</summary>
    public override void OnUninit() => HeroPointLight.Show(null);

    /// <summary>The ground's own light is in the scene's colours already.</summary>
    public void InitSceneLights()
    {
        mRoleLight = null;
        foreach (Light light in Light.All)
        {
            if (LightContainsLayer(light, entityLayer))
                mRoleLight = light;
            else if (LightContainsLayer(light, groundNormalLayer))
                light.Enabled = false;
        }
    }

    public static bool LightContainsLayer(Light light, string layer) =>
        (light.CullingMask >> (Layers.IndexOf(layer) & (LAYERS - 1)) & 1) != 0;

    public void UpdateRoleLight()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (mRoleLight != null && camera != null)
            mRoleLight.Transform.Rotation = camera.Transform.Rotation;
    }

    public void UpdateHeroPointLight() => HeroPointLight.Show(mHeroPointLight);

    /// <summary>Gives the hero his lantern, which hangs beside him as its template says.</summary>
    public void AddHeroPointLight(SceneObject? hero)
    {
        SceneObject? lantern = hero == null ? null : ResourceHelper.LoadGoInstance(ResourceDefine.heroPointLightPath);
        if (lantern == null)
            return;

        // The body that he has left is somebody else's next.
        EngineObject.Destroy(mHeroPointLight.OrNull()?.SceneObject);
        Vector3 place = lantern.Transform.Position;
        lantern.Transform.SetParent(hero!.Transform);
        CommonHelper.ResetTransform(lantern.Transform);
        lantern.Transform.LocalPosition = place;
        mHeroPointLight = lantern.GetComponent<Light>();
        if (mHeroPointLight != null)
            mHeroPointLight.CullingMask = 0;
    }
}
