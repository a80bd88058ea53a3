using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class LooksPictureTests : PictureTest
{
    private const int DANCER = 1;
    private const int ARCHER = 2;
    private const int MOSSRAM = 21;

    private readonly List<ComponentOwner> mCharacters = [];

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    /// <summary>
    /// From left to right: a dancer who was hit, a half transparent archer, the hero behind a stone, a dancer with additional
    /// lights, and a ram that fades out.
    /// </summary>
    [WindowFact]
    public void Characters_show_the_look_of_their_materials()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "resources_characterset", "scene_valley");
        LoadValley();
        Camera.Main!.Transform.Position = new(-5.9f, 1.7f, 0.1f);
        Camera.Main.Transform.LookAt(new(-5.9f, 0.7f, -4.9f));
        KxMaterial hit = AddCharacter(1, DANCER, new(-3.9f, 0, -3.9f));
        KxMaterial transparent = AddCharacter(2, ARCHER, new(-4.8f, 0, -3.9f));
        KxMaterial ultimate = AddCharacter(3, DANCER, new(-7.1f, 0, -4.1f));
        KxMaterial hero = AddCharacter(4, DANCER, new(-5.8f, 0, -6.2f));
        KxMaterial dead = AddCharacter(5, MOSSRAM, new(-8.2f, 0, -4.3f));
        // Start all motions at the same time. The first models have been there longer than the last.
        mCharacters.ForEach(character => character.PlayMotion("stand"));

        hit.SetMaterialEffect(KxMaterial.EffectType.BehitColor, new Color(0.95f, 0.9f, 0.78f), 10f);
        transparent.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        // The parameters are a reflected texture with its colour and speed, then colour, power and speed of two lights.
        ultimate.SetMaterialEffect(KxMaterial.EffectType.KxPlayerUltimate,
            ResourceHelper.LoadResource<Texture>("CharacterSet/flow.cubemap"), new Color(1, 1, 1, 0.25f), 0f,
            new Color(0.88f, 0.7f, 0.35f, 0.6f), 25f, 0f, new Color(1, 1, 1, 0.5f), 20f, 0f);
        hero.SetVisibleThroughWalls(true);
        dead.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 1f);
        Step(10);

        Compare("looks");
    }

    private KxMaterial AddCharacter(long id, int model, Vector3 position)
    {
        ComponentOwner character =
            ComponentOwner.CreateOwner(Scene, id, model == MOSSRAM ? new KxModel() : new PlayerModel());
        KxMaterial material = CreateComponent(new KxMaterial(), character.Listener);
        character.Model.SetShadow(ShadowType.Image);
        character.Model.UpdateLayer(Layers.IndexOf("Entity"));
        character.SetModel(model, CommonHelper.GetGroundPosition(position, 20));
        character.Model.SetRotation(Angles.ToRotation(new(0, 20, 0)), isAnim: false, rotateSpeed: 0);
        Until(() => character.Animation.IsHaveMotion("stand"));
        mCharacters.Add(character);
        return material;
    }
}
