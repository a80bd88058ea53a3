using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

/// <summary>The looks of a model's materials. Most tests show them on a ram.</summary>
public sealed class LooksTests : StageTest
{
    private const string RAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";
    private const string DANCER = "Prefab/Role/Dancer/dancer.prefab";
    private const string HAT = "Prefab/Role/Dancer/head_hat.glb";
    private const string SQUIRE = "Prefab/Role/Dancer/head_squire.glb";

    // Properties of shaders.
    private const string RIM_INTENSITY = "_RimIntensity";
    private const string TRANSPARENCY = "_Transparency";
    private const float HALF_TRANSPARENT = 0.5f;
    /// <summary>The rim intensity of all materials that don't flash.</summary>
    private const float NORMAL_RIM_INTENSITY = 1;

    private const string PLAYER_SHADER = "Kestrun/Role/KxPlayer";
    private const string XRAY_SHADER = "Kestrun/Role/KxPlayer(Xray)";

    private static readonly Color mCyan = new(0.05f, 0.82f, 0.93f, 0.5f);

    private readonly KxListener mListener = new();
    private readonly KxMaterial mLooks;
    private readonly KxModel mRam;
    /// <summary>The number of events that report a faded entity.</summary>
    private int mFadedEvents;

    public LooksTests()
    {
        OpenBundles("resources_prefab_role*", "resources_shader*");
        mLooks = CreateComponent(new KxMaterial(), mListener);
        mRam = CreateComponent(new KxModel(), mListener);
        mRam.ChangeModelByPath(RAM);
        mListener.AddEvent(ComEvent.FADED_EVENT, (long _) => mFadedEvents++);
    }

    /// <summary>The rim intensity with which the flash for a hit starts.</summary>
    private static float FlashIntensity => ConfigHelper.GetParamConfig()!.GetFloat("behitRimIntensity");

    [Fact]
    public void A_hit_entity_flashes_and_then_has_its_shared_materials_again()
    {
        Material?[] sharedMaterials = GetMaterials(mRam);

        ShowFlash(seconds: 0.2f);
        Assert.All(GetMaterials(mRam), look => Assert.Equal(FlashIntensity, look!.GetFloat(RIM_INTENSITY), 3));
        Assert.Equal("Kestrun/Role/KxCharacter", GetMaterials(mRam)[0]!.Shader!.Name);

        // The flash takes 6 frames of 1/30 second. It gets weaker before it ends.
        Step(5);
        Assert.InRange(GetMaterials(mRam)[0]!.GetFloat(RIM_INTENSITY), 0.1f, FlashIntensity - 0.1f);

        Step(10);
        Assert.Equal(sharedMaterials, GetMaterials(mRam));
        Assert.Equal(NORMAL_RIM_INTENSITY, sharedMaterials[0]!.GetFloat(RIM_INTENSITY));
    }

    [Fact]
    public void The_end_of_a_flash_ends_neither_the_next_flash_nor_another_look()
    {
        Material?[] sharedMaterials = GetMaterials(mRam);
        // Each flash takes 9 frames of 1/30 second.
        ShowFlash(seconds: 0.3f);
        Step(6);
        ShowFlash(seconds: 0.3f);
        // The first flash ends in these frames.
        Step(7);
        Assert.NotEqual(sharedMaterials, GetMaterials(mRam));

        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        // The second flash ends in these frames.
        Step(10);
        Assert.Equal(HALF_TRANSPARENT, GetMaterials(mRam)[0]!.GetFloat(TRANSPARENCY));
    }

    [Fact]
    public void A_flash_ends_even_if_looks_were_requested_that_changed_nothing()
    {
        Material?[] sharedMaterials = GetMaterials(mRam);
        ShowFlash(seconds: 0.2f);
        Step(2);

        // The first effect isn't supported, and the second one is limited to the materials of players.
        mLooks.SetMaterialEffect(KxMaterial.EffectType.TransparentXray);
        mLooks.SetShaderTypeFilters(ShaderType.KxPlayer);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.KxPlayer);
        // The flash takes 6 frames of 1/30 second.
        Step(13);

        Assert.Equal(sharedMaterials, GetMaterials(mRam));
    }

    [Fact]
    public void A_hit_does_not_interrupt_the_fading_of_a_dead_entity()
    {
        // The entity fades out in half a second, which is 15 frames.
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        Step(10);

        ShowFlash(seconds: 0.1f);
        Assert.All(GetMaterials(mRam), look => Assert.InRange(look!.GetFloat(TRANSPARENCY), 0, 0.5f));

        Step(10);
        Assert.Equal(0, GetMaterials(mRam)[0]!.GetFloat(TRANSPARENCY));
        Assert.Equal(1, mFadedEvents);
    }

    [Fact]
    public void A_dead_entity_continues_to_fade_out_when_its_clothes_change()
    {
        const float SECONDS = 3;
        var dancer = CreateComponent(new PlayerModel(), mListener);
        dancer.ChangeModelByPath(DANCER);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, SECONDS);
        Step(frames: 1, SECONDS / 3);
        // The fade is fast at first, so less than half of the opacity is left after a third of the time.
        float opacity = GetOpacity();
        Assert.InRange(opacity, 0.1f, 0.5f);

        Mesh oldMesh = GetBody().Mesh!;
        dancer.ChangePart(Part.HEAD, HAT);
        Until(() =>
        {
            dancer.Loop();
            return GetBody().Mesh != oldMesh;
        }, "the hat");

        Assert.InRange(GetOpacity(), 0.01f, opacity);
        Until(() => mFadedEvents == 1, "the end of the fade");
        Assert.Equal(0, GetOpacity(), 0.01f);

        float GetOpacity() => GetMaterials(dancer)[0]!.GetFloat(TRANSPARENCY);
        SkinnedMeshRenderer GetBody() => dancer.transform!.GetComponent<SkinnedMeshRenderer>()!;
    }

    /// <param name="isLoadedLater">True if the shadow is loaded when the entity is already half transparent.</param>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_shadow_of_a_half_transparent_entity_is_half_transparent_too(bool isLoadedLater)
    {
        var hero = CreateComponent(new PlayerModel(), mListener);
        hero.SetShadow(isLoadedLater ? ShadowType.None : ShadowType.Image);
        hero.ChangeModelByPath(DANCER);
        if (isLoadedLater)
        {
            mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
            hero.SetShadow(ShadowType.Image);
            mListener.Post(ComEvent.LOAD_COMPLETE, KxModel.SHADOW_PATH);
        }
        else
            mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);

        Renderer shadow = FindShadow(hero);
        Assert.Equal(HALF_TRANSPARENT, shadow.SharedMaterial!.GetFloat(TRANSPARENCY));

        // A change of clothes creates a new mesh. Both keep the look.
        foreach (string head in (string[])[HAT, SQUIRE])
        {
            Mesh oldMesh = GetBody().Mesh!;
            hero.ChangePart(Part.HEAD, head);
            Until(() =>
            {
                hero.Loop();
                return GetBody().Mesh != oldMesh;
            }, "another head");
            Assert.Equal(HALF_TRANSPARENT, shadow.SharedMaterial!.GetFloat(TRANSPARENCY));
            Assert.Equal(HALF_TRANSPARENT, GetMaterials(hero)[0]!.GetFloat(TRANSPARENCY));
        }

        // The shadow gets its original material back: with the default look, and when it returns to the pool.
        Material originalMaterial = ResourceHelper.LoadResource<Material>("Prefab/Role/Common/shadow.mat")!;
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Default);
        Assert.Equal(originalMaterial, shadow.SharedMaterial);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        hero.ChangeModelByPath(CAIRN);
        Assert.Equal(originalMaterial, shadow.SharedMaterial);

        SkinnedMeshRenderer GetBody() => hero.transform!.GetComponent<SkinnedMeshRenderer>()!;
    }

    /// <summary>The shadow is inactive while an entity jumps or is hidden.</summary>
    [Fact]
    public void An_inactive_shadow_gets_the_look_too()
    {
        mRam.SetShadow(ShadowType.Image);
        mRam.ChangeModelByPath(RAM);
        mRam.SetShadowVisible(false);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);

        mRam.SetShadowVisible(true);
        Renderer shadow = FindShadow(mRam);
        Assert.Equal(HALF_TRANSPARENT, shadow.SharedMaterial!.GetFloat(TRANSPARENCY));

        mLooks.SetMaterialEffect(KxMaterial.EffectType.Default);
        Assert.Equal(1, shadow.SharedMaterial!.GetFloat(TRANSPARENCY));
    }

    [Fact]
    public void The_end_of_a_fade_is_reported_unless_the_owner_has_ended_before()
    {
        // The entity fades out in half a second, which is 15 frames.
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        Step(8);
        Assert.InRange(GetMaterials(mRam)[0]!.GetFloat(TRANSPARENCY), 0.05f, 0.7f);
        Assert.Equal(0, mFadedEvents);

        Step(12);
        Assert.Equal(0, GetMaterials(mRam)[0]!.GetFloat(TRANSPARENCY));
        Assert.Equal(1, mFadedEvents);

        // The next owner of the component must not receive the event.
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        mLooks.Destroy();
        mLooks.Create();
        Step(30);
        Assert.Equal(1, mFadedEvents);
    }

    [Fact]
    public void A_model_returns_to_the_pool_with_its_original_materials()
    {
        Material?[] sharedMaterials = GetMaterials(mRam);
        SceneObject ram = mRam.modelObject!;
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);

        mRam.ChangeModelByPath(CAIRN);
        Assert.Equal(sharedMaterials, GetMaterials(ram));

        // A look of the new model doesn't affect the old one.
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        Assert.Equal(HALF_TRANSPARENT, GetMaterials(mRam)[0]!.GetFloat(TRANSPARENCY));
        Assert.Equal(sharedMaterials, GetMaterials(ram));
    }

    [Fact]
    public void A_look_can_be_limited_to_materials_with_certain_shaders()
    {
        var dancer = CreateComponent(new PlayerModel(), mListener);
        dancer.ChangeModelByPath(DANCER);
        Assert.All(GetMaterials(dancer), look => Assert.Equal(PLAYER_SHADER, look!.Shader!.Name));

        // The dancer has no material with this shader, so nothing changes.
        mLooks.SetShaderTypeFilters(ShaderType.KxCharacterTransparent);
        ShowXrayAsDefault(isTransparent: true);
        Assert.All(GetMaterials(dancer), look => Assert.Equal(PLAYER_SHADER, look!.Shader!.Name));

        mLooks.SetShaderTypeFilters(ShaderType.KxCharacter, ShaderType.KxPlayer);
        ShowXrayAsDefault(isTransparent: false);
        Assert.All(GetMaterials(dancer), look => Assert.Equal(XRAY_SHADER, look!.Shader!.Name));
    }

    [Fact]
    public void After_a_flash_a_model_has_its_new_default_look()
    {
        var dancer = CreateComponent(new PlayerModel(), mListener);
        dancer.ChangeModelByPath(DANCER);
        ShowXrayAsDefault(isTransparent: false);

        ShowFlash(seconds: 0.1f);
        Assert.Equal(FlashIntensity, GetMaterials(dancer)[0]!.GetFloat(RIM_INTENSITY), 3);

        // The flash takes 3 frames of 1/30 second.
        Step(10);
        Assert.Equal(NORMAL_RIM_INTENSITY, GetMaterials(dancer)[0]!.GetFloat(RIM_INTENSITY));
        Assert.All(GetMaterials(dancer), look => Assert.Equal(XRAY_SHADER, look!.Shader!.Name));
    }

    /// <summary>Makes a model visible through walls, and makes this its default look.</summary>
    private void ShowXrayAsDefault(bool isTransparent)
    {
        const float POWER = 2, INTENSITY = 10;
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Xray, mCyan, POWER, INTENSITY, isTransparent, /* becomesDefault */ true);
    }

    [Fact]
    public void A_look_without_a_shader_changes_nothing()
    {
        Material?[] sharedMaterials = GetMaterials(mRam);

        mLooks.SetMaterialEffect(KxMaterial.EffectType.KxCharacterCubemap);

        Assert.Equal(sharedMaterials, GetMaterials(mRam));
    }

    /// <summary>Shows the look of an entity that has been hit.</summary>
    private void ShowFlash(float seconds) =>
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, seconds);

    private static Renderer FindShadow(IModel model) =>
        model.transform!.Find("shadow")!.SceneObject.GetInChildren<Renderer>()!;

    private static Material?[] GetMaterials(IModel model) => GetMaterials(model.modelObject!);

    /// <summary>Returns the materials of the body, without those of the shadow.</summary>
    private static Material?[] GetMaterials(SceneObject model)
    {
        var renderers = new List<Renderer>();
        model.GetInChildren(renderers, inactive: true);
        return
        [
            .. renderers.Where(renderer => renderer.SceneObject.Tag == KxMaterial.RENDER_TAG)
                .SelectMany(renderer => renderer.SharedMaterials),
        ];
    }
}
