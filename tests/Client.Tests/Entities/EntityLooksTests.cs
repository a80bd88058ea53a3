using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class EntityLooksTests : EntityTest
{
    private const int BLOOM = 3;
    private const int MARKER = 4;
    /// <summary>An item that looks like a kestrel.</summary>
    private const int FEATHER = 3;

    private readonly NpcEntity mTrader;
    private readonly EntityData mData;

    public EntityLooksTests()
    {
        OpenBundles("resources_prefab*");
        mTrader = AddTrader(5, new(2, 0, 3));
        mData = GetData(mTrader);
        mTrader.FaceToDirection(Vector3.UnitX);
    }

    /// <summary>One metre before the trader and one above his feet, who looks along x; then he steps back and turns round.</summary>
    [Theory]
    [InlineData(EffectBindRoleType.None, new float[] { 3, 1, 3 }, 90)]
    [InlineData(EffectBindRoleType.All, new float[] { -1, 1, 3 }, -90)]
    [InlineData(EffectBindRoleType.PosHorizontalRot, new float[] { -1, 1, 3 }, -90)]
    [InlineData(EffectBindRoleType.Pos, new float[] { -1, 1, 3 }, 0)]
    public void An_effect_goes_with_the_entity_as_far_as_it_should(EffectBindRoleType role, float[] place, float degrees)
    {
        EffectConfig row = EffectRow(BLOOM);
        (row.effectType, row.bindRoleType, row.selfPos) = (EffectLocType.Target, role, [0, 1, 1]);
        BaseEffect effect = mTrader.PlayEffect(BLOOM, BindType.Origin, null, false, 0)!;
        Step();
        Assert.True(MathHelper.Vector3Equal(new(3, 1, 3), effect.position, 0.01f), $"{effect.position}");

        mTrader.position = new(0, 0, 3);
        mTrader.FaceToDirection(-Vector3.UnitX);
        Step();
        Assert.True(MathHelper.Vector3Equal(MathHelper.ToVector3(place), effect.position, 0.01f), $"{effect.position}");
        Assert.Equal(0, Angles.GetAngle(Angles.ToRotation(new(0, degrees, 0)), effect.rotation), 1);
    }

    /// <summary>One that only keeps its place or its direction, too.</summary>
    [Theory]
    [InlineData(EffectBindRoleType.All)]
    [InlineData(EffectBindRoleType.PosHorizontalRot)]
    [InlineData(EffectBindRoleType.Pos)]
    public void An_effect_on_a_part_of_the_body_stays_there(EffectBindRoleType role)
    {
        EffectConfig row = EffectRow(BLOOM);
        (row.effectType, row.bindRoleType) = (EffectLocType.Head, role);
        BaseEffect effect = mTrader.PlayEffect(BLOOM, BindType.Origin, null, false, 0)!;
        for (int i = 0; i < 3; i++)
        {
            Assert.True(MathHelper.Vector3Equal(Head, effect.position, 0.02f), $"{effect.position} isn't {Head}");
            Step();
        }
    }

    private Vector3 Head => CommonHelper.FindChild(mTrader.transform, "headBone")!.Position;

    [Theory]
    [InlineData(EffectBindRoleType.None)]
    [InlineData(EffectBindRoleType.All)]
    [InlineData(EffectBindRoleType.PosHorizontalRot)]
    [InlineData(EffectBindRoleType.Pos)]
    public void A_blow_sparks_away_from_whoever_struck(EffectBindRoleType role)
    {
        EffectRow(BLOOM).bindRoleType = role;
        NpcEntity other = AddTrader(6, new(2, 0, 8));
        other.position = new(2, 0, 8);
        BaseEffect effect = mTrader.PlayEffect(BLOOM, BindType.Behit, null, false, 6)!;
        Step();
        Assert.True(MathHelper.Vector3Equal(mTrader.position + GetModelRow(TRADER).behitPos, effect.position, 0.01f));
        Assert.Equal(0, Angles.GetAngle(effect.transform!.Forward, -Vector3.UnitZ), 1);
    }

    [Fact]
    public void What_it_wears_plays_on_each_model_that_it_has()
    {
        Wear(KESTREL, BLOOM, MARKER);
        Assert.Equal((1, 1), (Count("bloom"), Count("marker")));
        Wear(TRADER, MARKER);
        Assert.Equal((0, 1), (Count("bloom"), Count("marker")));
        Wear(KESTREL);
        Assert.Equal((0, 0), (Count("bloom"), Count("marker")));
    }

    [Fact]
    public void Its_followers_come_hide_and_go_with_it()
    {
        mData.outlook.flowList.Add(FEATHER);
        mData.outlook.curModel = KESTREL;
        Step(3);
        long id = Assert.Single(mData.createHandler.GetFollowList());
        var follower = Scene.GetObjectById<FollowEntity>(id)!;
        Assert.Equal(5, ((FollowData)Scene.GetEntityData(id)!).belongID);

        Scene.GetEntityData(id)!.isInHide = false;
        Assert.True(follower.isActive);
        mData.SetHideState(true);
        Assert.False(follower.isActive);
        Scene.RemoveEntity(5);
        Step(3);
        Assert.False(Scene.IsEntityExist(id));
    }

    /// <summary>The hero and his pet are the hero's side.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_steals_away_is_seen_by_his_own_side_only(bool isHeros)
    {
        if (isHeros)
            Scene.GetHeroData()!.coreProp.SetProp(PropDefine.teamId, 7L);
        mData.coreProp.SetProp(PropDefine.teamId, 7L);
        mData.coreProp.SetProp(PropDefine.hideState, true);
        mData.effect.Trigger(SpecialEffect.Fade, 5L, 5L, true);
        Assert.Equal(isHeros, mTrader.isActive);
        mData.coreProp.SetProp(PropDefine.hideState, false);
        mData.effect.Trigger(SpecialEffect.Fade, 5L, 5L, false);
        Assert.True(mTrader.isActive);
    }

    [Fact]
    public void Who_jumps_or_leaves_has_neither_name_nor_shadow()
    {
        Transform shadow = mTrader.transform!.Find("shadow")!;
        Step();
        Assert.True(shadow.SceneObject.ActiveSelf);
        mData.coreProp.SetProp(PropDefine.jumpId, 1);
        Step();
        Assert.False(shadow.SceneObject.ActiveSelf);

        mData.coreProp.SetProp(PropDefine.jumpId, 0);
        Step();
        Assert.True(shadow.SceneObject.ActiveSelf);
        // Where many are sent away, the last ones wait for their turn.
        mData.isLeaving = true;
        Step();
        Assert.False(shadow.SceneObject.ActiveSelf);
    }

    private void Wear(int model, params int[] effects)
    {
        mData.outlook.effectList.Clear();
        mData.outlook.effectList.AddRange(effects);
        mData.outlook.curModel = model;
        Step(3);
    }

    /// <summary>On the model, or free in the scene.</summary>
    private int Count(string effect) =>
        CommonHelper.FindChildList(mTrader.transform, effect)!.Count +
        CommonHelper.FindChildList(GlobalContext.effectParent.Transform, effect)!.Count;

    private static EffectConfig EffectRow(int id) =>
        ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, id)!;
}
