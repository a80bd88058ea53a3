using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class LooksPictureTests : PictureTest
{
    private const int DANCER = 1, ARCHER = 2, MOSSRAM = 21;

    private readonly List<ComponentOwner> mBeings = [];

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    [WindowFact]
    public void Beings_are_struck_steal_away_grow_mighty_are_found_behind_walls_and_fade()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "resources_characterset", "scene_valley");
        LoadValley();
        Camera.Main!.Transform.Position = new(-5.9f, 1.7f, 0.1f);
        Camera.Main.Transform.LookAt(new(-5.9f, 0.7f, -4.9f));
        KxMaterial struck = Enter(1, DANCER, new(-3.9f, 0, -3.9f)), away = Enter(2, ARCHER, new(-4.8f, 0, -3.9f));
        KxMaterial mighty = Enter(3, DANCER, new(-7.1f, 0, -4.1f)), hero = Enter(4, DANCER, new(-5.8f, 0, -6.2f));
        KxMaterial dead = Enter(5, MOSSRAM, new(-8.2f, 0, -4.3f));
        // Whoever was there first waited for the others.
        mBeings.ForEach(being => being.PlayMotion("stand"));

        struck.SetMaterialEffect(KxMaterial.EffectType.BehitColor, new Color(0.95f, 0.9f, 0.78f), 10f);
        away.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        mighty.SetMaterialEffect(KxMaterial.EffectType.KxPlayerUltimate,
            ResourceHelper.LoadResource<Texture>("CharacterSet/flow.cubemap"), new Color(1, 1, 1, 0.25f), 0f,
            new Color(0.88f, 0.7f, 0.35f, 0.6f), 25f, 0f, new Color(1, 1, 1, 0.5f), 20f, 0f);
        hero.ShowThroughWalls(true);
        dead.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 1f);
        Step(10);
        Compare("looks");
    }

    private KxMaterial Enter(long id, int model, Vector3 place)
    {
        ComponentOwner being = ComponentOwner.CreateOwner(Scene, id, model == MOSSRAM ? new KxModel() : new PlayerModel());
        KxMaterial looks = CreateComponent(new KxMaterial(), being.Listener);
        being.Model.SetShadow(ShadowType.Image);
        being.Model.UpdateLayer(Layers.IndexOf("Entity"));
        being.SetModel(model, CommonHelper.GetGroundPosition(place, 20));
        being.Model.SetRotation(Angles.ToRotation(new(0, 20, 0)), false, 0);
        Until(() => being.Animation.IsHaveMotion("stand"));
        mBeings.Add(being);
        return looks;
    }
}
