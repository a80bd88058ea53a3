using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class LooksTests : StageTest
{
    private const string RAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";
    private const string DANCER = "Prefab/Role/Dancer/dancer.prefab";

    private static readonly Color mCyan = new(0.05f, 0.82f, 0.93f, 0.5f);

    private readonly KxListener mListener = new();
    private readonly KxMaterial mLooks;
    private readonly KxModel mRam;
    private int mFaded;

    public LooksTests()
    {
        Open("resources_prefab_role*", "resources_shader*");
        mLooks = Begin(new KxMaterial(), mListener);
        mRam = Begin(new KxModel(), mListener);
        mRam.ChangeModelByPath(RAM);
        mListener.AddEvent(ComEvent.FADED_EVENT, (long _) => mFaded++);
    }

    [Fact]
    public void Who_was_struck_flashes_up_and_then_shares_the_materials_of_his_kind_again()
    {
        Material?[] shared = Shown(mRam);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.2f);
        Assert.All(Shown(mRam), look => Assert.Equal(1.2f, look!.GetFloat("_RimIntensity"), 3));
        Assert.Equal("Kestrun/Role/KxCharacter", Shown(mRam)[0]!.Shader!.Name);
        Step(5);
        Assert.InRange(Shown(mRam)[0]!.GetFloat("_RimIntensity"), 0.1f, 1.1f);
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
        var hero = Begin(new PlayerModel(), mListener);
        hero.ChangeModelByPath(DANCER);
        mLooks.SetShaderTypeFilters(ShaderType.KxCharacterTransparent);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Xray, mCyan, 2f, 10f, true, true);
        Assert.Equal("Kestrun/Role/KxPlayer", Shown(hero)[0]!.Shader!.Name);
        mLooks.SetShaderTypeFilters(ShaderType.KxCharacter, ShaderType.KxPlayer);
        mLooks.SetMaterialEffect(KxMaterial.EffectType.Xray, mCyan, 2f, 10f, false, true);
        Assert.All(Shown(hero), look => Assert.Equal("Kestrun/Role/KxPlayer(Xray)", look!.Shader!.Name));
        mLooks.SetMaterialEffect(KxMaterial.EffectType.BehitColor, Color.White, 0.1f);
        Assert.Equal(1.2f, Shown(hero)[0]!.GetFloat("_RimIntensity"), 3);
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
