using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class LooksTests : StageTest
{
    private const string RAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";
    private const string DANCER = "Prefab/Role/Dancer/dancer.prefab";
    private const string HAT = "Prefab/Role/Dancer/head_hat.glb";
    private const string SQUIRE = "Prefab/Role/Dancer/head_squire.glb";

    private static readonly Color mCyan = new(0.05f, 0.82f, 0.93f, 0.5f);

    private readonly KxListener mListener = new();
    private readonly KxMaterial mLooks;
    private readonly KxModel mRam;
    private int mFaded;

    /// <summary>How strongly somebody who was struck lights up at first.</summary>
    private static float Flash => ConfigHelper.GetParamConfig()!.GetFloat("behitRimIntensity");

    public LooksTests()
    {
        OpenBundles("resources_prefab_role*", "resources_shader*");
        mLooks = CreateComponent(new KxMaterial(), mListener);
        mRam = CreateComponent(new KxModel(), mListener);
        mRam.ChangeModelByPath(RAM);
        mListener.AddEvent(ComEvent.FADED_EVENT, (long _) => mFaded++);
    }

    [Fact]
    public void Who_was_struck_flashes_up_and_then_shares_the_materials_of_his_kind_again()
    {
        Material?[] shared = Shown(mRam);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.2f);
        Assert.All(Shown(mRam), look => Assert.Equal(Flash, look!.GetFloat("_RimIntensity"), 3));
        Assert.Equal("Kestrun/Role/KxCharacter", Shown(mRam)[0]!.Shader!.Name);
        Step(5);
        Assert.InRange(Shown(mRam)[0]!.GetFloat("_RimIntensity"), 0.1f, Flash - 0.1f);
        Step(10);
        Assert.Equal(shared, Shown(mRam));
        Assert.Equal(1, shared[0]!.GetFloat("_RimIntensity"));
    }

    [Fact]
    public void A_flash_ends_neither_the_next_one_nor_any_other_look()
    {
        Material?[] shared = Shown(mRam);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.3f);
        Step(6);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.3f);
        Step(7);
        Assert.NotEqual(shared, Shown(mRam));

        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        Step(10);
        Assert.Equal(0.5f, Shown(mRam)[0]!.GetFloat("_Transparency"));
    }

    /// <summary>Nothing that is asked for meanwhile keeps it from ending.</summary>
    [Fact]
    public void A_flash_ends_also_when_something_was_asked_for_that_changed_nothing()
    {
        Material?[] shared = Shown(mRam);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.2f);
        Step(2);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.TransparentXray);
        mLooks.SetShaderTypeFilters(ShaderType.KxPlayer);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.KxPlayer);
        Step(13);
        Assert.Equal(shared, Shown(mRam));
    }

    [Fact]
    public void Who_fades_away_does_so_also_when_he_is_struck_once_more()
    {
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        Step(10);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.1f);
        Assert.All(Shown(mRam), look => Assert.InRange(look!.GetFloat("_Transparency"), 0, 0.5f));
        Step(10);
        Assert.Equal((0, 1), (Shown(mRam)[0]!.GetFloat("_Transparency"), mFaded));
    }

    /// <summary>It belongs to him, whether it was there before or not, and goes to the pool as it came.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_shadow_fades_with_whoever_hides_and_comes_back_with_him(bool isLate)
    {
        var hero = CreateComponent(new PlayerModel(), mListener);
        hero.SetShadow(isLate ? ShadowType.None : ShadowType.Image);
        hero.ChangeModelByPath(DANCER);
        if (isLate)
        {
            mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
            hero.SetShadow(ShadowType.Image);
            mListener.Post(ComEvent.LOAD_COMPLETE, KxModel.SHADOW_PATH);
        }
        Renderer shadow = hero.transform!.Find("shadow")!.SceneObject.GetInChildren<Renderer>()!;
        Material own = ResourceHelper.LoadResource<Material>("Prefab/Role/Common/shadow.mat")!;
        if (!isLate)
            mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        Assert.Equal(0.5f, shadow.SharedMaterial!.GetFloat("_Transparency"));

        // He takes off something, and so has another mesh.
        foreach (string head in (string[])[HAT, SQUIRE])
        {
            Mesh before = Body().Mesh!;
            hero.ChangePart(Part.HEAD, head);
            Until(() =>
            {
                hero.Loop();
                return Body().Mesh != before;
            }, "another head");
            Assert.All((Material?[])[shadow.SharedMaterial, Shown(hero)[0]],
                look => Assert.Equal(0.5f, look!.GetFloat("_Transparency")));
        }
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Default);
        Assert.Equal(own, shadow.SharedMaterial);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        hero.ChangeModelByPath(CAIRN);
        Assert.Equal(own, shadow.SharedMaterial);

        SkinnedMeshRenderer Body() => hero.transform!.GetComponent<SkinnedMeshRenderer>()!;
    }

    /// <summary>As he was when he jumped, or nobody saw him.</summary>
    [Fact]
    public void A_shadow_that_was_off_when_he_hid_has_faded_when_it_comes_back()
    {
        mRam.SetShadow(ShadowType.Image);
        mRam.ChangeModelByPath(RAM);
        mRam.SetShadowVisible(false);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        mRam.SetShadowVisible(true);
        Renderer shadow = mRam.transform!.Find("shadow")!.SceneObject.GetInChildren<Renderer>()!;
        Assert.Equal(0.5f, shadow.SharedMaterial!.GetFloat("_Transparency"));
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Default);
        Assert.Equal(1, shadow.SharedMaterial!.GetFloat("_Transparency"));
    }

    [Fact]
    public void The_dead_fade_and_their_owner_hears_of_it_but_nobody_who_takes_his_place()
    {
        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        Step(8);
        Assert.InRange(Shown(mRam)[0]!.GetFloat("_Transparency"), 0.05f, 0.7f);
        Assert.Equal(0, mFaded);
        Step(12);
        Assert.Equal((0, 1), (Shown(mRam)[0]!.GetFloat("_Transparency"), mFaded));

        mLooks.SetMaterialEffect(KxMaterial.EffectType.DeathFade, 0.5f);
        mLooks.Destroy();
        mLooks.Create();
        Step(30);
        Assert.Equal(1, mFaded);
    }

    [Fact]
    public void A_model_goes_to_the_pool_as_it_came_and_the_next_one_has_its_own_looks()
    {
        Material?[] shared = Shown(mRam);
        SceneObject ram = mRam.modelObject!;
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        mRam.ChangeModelByPath(CAIRN);
        Assert.Equal(shared, Shown(ram));
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Fade, true);
        Assert.Equal(0.5f, Shown(mRam)[0]!.GetFloat("_Transparency"));
        Assert.Equal(shared, Shown(ram));
    }

    [Fact]
    public void What_has_become_the_default_is_what_a_flash_ends_in()
    {
        var hero = CreateComponent(new PlayerModel(), mListener);
        hero.ChangeModelByPath(DANCER);
        mLooks.SetShaderTypeFilters(ShaderType.KxCharacterTransparent);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Xray, mCyan, 2f, 10f, true, true);
        Assert.Equal("Kestrun/Role/KxPlayer", Shown(hero)[0]!.Shader!.Name);
        mLooks.SetShaderTypeFilters(ShaderType.KxCharacter, ShaderType.KxPlayer);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Xray, mCyan, 2f, 10f, false, true);
        Assert.All(Shown(hero), look => Assert.Equal("Kestrun/Role/KxPlayer(Xray)", look!.Shader!.Name));
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.1f);
        Assert.Equal(Flash, Shown(hero)[0]!.GetFloat("_RimIntensity"), 3);
        Step(10);
        Assert.Equal(1, Shown(hero)[0]!.GetFloat("_RimIntensity"));
        Assert.All(Shown(hero), look => Assert.Equal("Kestrun/Role/KxPlayer(Xray)", look!.Shader!.Name));
    }

    [Fact]
    public void A_look_without_a_shader_changes_nothing_and_says_so()
    {
        Material?[] shared = Shown(mRam);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.KxCharacterCubemap);
        Assert.Equal(shared, Shown(mRam));
    }

    private static Material?[] Shown(IModel model) => Shown(model.modelObject!);

    private static Material?[] Shown(SceneObject thing)
    {
        var renderers = new List<Renderer>();
        thing.GetInChildren(renderers, inactive: true);
        return [.. renderers.Where(render => render.SceneObject.Tag == KxMaterial.RENDER_TAG).SelectMany(render => render.SharedMaterials)];
    }
}
