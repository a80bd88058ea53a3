using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The effects, followers, name and shadow of an entity. All tests have a trader who faces along x.</summary>
public sealed class EntityLooksTests : EntityTest
{
    private const long ID = 5;

    // Effects, and the names of their objects.
    private const int BLOOM = 3;
    private const int MARKER = 4;
    private const string BLOOM_OBJECT = "bloom";
    private const string MARKER_OBJECT = "marker";

    /// <summary>An item that is shown as a kestrel, which follows its owner.</summary>
    private const int FEATHER = 3;

    private readonly NpcEntity mTrader;
    private readonly EntityData mData;

    public EntityLooksTests()
    {
        OpenBundles("resources_prefab*");
        mTrader = AddTrader(ID, new(2, 0, 3));
        mData = GetData(mTrader);
        mTrader.FaceToDirection(Vector3.UnitX);
    }

    private Vector3 HeadPosition => CommonHelper.FindChild(mTrader.transform, "headBone")!.Position;

    /// <summary>
    /// The effect starts one metre in front of the trader and one metre above the ground. Then the trader moves by 2 metres
    /// along x and turns around, so the point in front of it is at x = -1.
    /// </summary>
    /// <param name="expectedDirection">The direction of the effect, as an angle from z in degrees.</param>
    [Theory]
    // The effect stays where it has started.
    [InlineData(EffectBindRoleType.None, new float[] { 3, 1, 3 }, 90)]
    // It follows the position and the direction of the trader.
    [InlineData(EffectBindRoleType.All, new float[] { -1, 1, 3 }, -90)]
    [InlineData(EffectBindRoleType.PosHorizontalRot, new float[] { -1, 1, 3 }, -90)]
    // It only follows the position, and always points along z.
    [InlineData(EffectBindRoleType.Pos, new float[] { -1, 1, 3 }, 0)]
    public void An_effect_follows_the_position_and_direction_of_its_entity_as_its_row_says(
        EffectBindRoleType bindType, float[] expectedPosition, float expectedDirection)
    {
        EffectConfig row = GetEffectRow(BLOOM);
        row.effectType = EffectLocType.Target;
        row.bindRoleType = bindType;
        row.selfPos = [0, 1, 1];
        BaseEffect effect = PlayEffect(BindType.Origin, attacker: 0);
        Step();
        AssertNear(new(3, 1, 3), effect.position, 0.01f);

        mTrader.position = new(0, 0, 3);
        mTrader.FaceToDirection(-Vector3.UnitX);
        Step();
        AssertNear(MathHelper.ToVector3(expectedPosition), effect.position, 0.01f);
        Quaternion expectedRotation = Angles.ToRotation(new(0, expectedDirection, 0));
        Assert.Equal(0, Angles.GetAngle(expectedRotation, effect.rotation), 1);
    }

    [Theory]
    [InlineData(EffectBindRoleType.All)]
    [InlineData(EffectBindRoleType.PosHorizontalRot)]
    [InlineData(EffectBindRoleType.Pos)]
    public void An_effect_on_a_part_of_the_body_moves_with_it(EffectBindRoleType bindType)
    {
        EffectConfig row = GetEffectRow(BLOOM);
        row.effectType = EffectLocType.Head;
        row.bindRoleType = bindType;

        BaseEffect effect = PlayEffect(BindType.Origin, attacker: 0);

        // The head moves a little in each frame.
        for (int i = 0; i < 3; i++)
        {
            AssertNear(HeadPosition, effect.position, 0.02f);
            Step();
        }
    }

    [Theory]
    [InlineData(EffectBindRoleType.None)]
    [InlineData(EffectBindRoleType.All)]
    [InlineData(EffectBindRoleType.PosHorizontalRot)]
    [InlineData(EffectBindRoleType.Pos)]
    public void The_effect_of_a_hit_points_away_from_the_attacker(EffectBindRoleType bindType)
    {
        const long ATTACKER_ID = 6;
        GetEffectRow(BLOOM).bindRoleType = bindType;
        // The attacker is 5 metres away, along z.
        AddTrader(ATTACKER_ID, new(2, 0, 8));

        BaseEffect effect = PlayEffect(BindType.Behit, ATTACKER_ID);
        Step();

        AssertNear(mTrader.position + GetModelRow(TRADER).behitPos, effect.position, 0.01f);
        Assert.Equal(0, Angles.GetAngle(effect.transform!.Forward, -Vector3.UnitZ), 1);
    }

    [Fact]
    public void Worn_effects_play_on_each_new_model()
    {
        ChangeLooks(KESTREL, BLOOM, MARKER);
        Assert.Equal(1, CountEffects(BLOOM_OBJECT));
        Assert.Equal(1, CountEffects(MARKER_OBJECT));

        ChangeLooks(TRADER, MARKER);
        Assert.Equal(0, CountEffects(BLOOM_OBJECT));
        Assert.Equal(1, CountEffects(MARKER_OBJECT));

        ChangeLooks(KESTREL);
        Assert.Equal(0, CountEffects(BLOOM_OBJECT));
        Assert.Equal(0, CountEffects(MARKER_OBJECT));
    }

    [Fact]
    public void A_follower_is_hidden_and_removed_together_with_its_owner()
    {
        // The feather is shown as a small kestrel that follows the trader. Followers are created together with a new model.
        const int RAM_MODEL = 21;
        mData.outlook.flowList.Add(FEATHER);
        mData.outlook.curModel = RAM_MODEL;
        Step(3);
        long followerId = Assert.Single(mData.createHandler.GetFollowList());
        var follower = Scene.GetObjectById<FollowEntity>(followerId)!;
        var followerData = (FollowData)Scene.GetEntityData(followerId)!;
        Assert.Equal(ID, followerData.belongID);

        // New entities are hidden at first.
        followerData.isInHide = false;
        Assert.True(follower.isActive);
        mData.SetFullyHidden(true);
        Assert.False(follower.isActive);

        Scene.RemoveEntity(ID);
        Step(3);
        Assert.False(Scene.IsEntityExist(followerId));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_invisible_entity_is_only_shown_to_its_own_team(bool isInHerosTeam)
    {
        const long TEAM = 7;
        if (isInHerosTeam)
            Scene.GetHeroData()!.coreProp.SetProp(PropDefine.teamId, TEAM);
        mData.coreProp.SetProp(PropDefine.teamId, TEAM);

        SetInvisible(true);
        Assert.Equal(isInHerosTeam, mTrader.isActive);

        SetInvisible(false);
        Assert.True(mTrader.isActive);

        // Does what a buff does that makes its entity invisible. The effect fades the entity out or in.
        void SetInvisible(bool isInvisible)
        {
            mData.coreProp.SetProp(PropDefine.hideState, isInvisible);
            mData.effect.Trigger(SpecialEffect.Fade, ID, ID, isInvisible);
        }
    }

    [Fact]
    public void An_entity_that_jumps_or_is_being_removed_has_no_shadow()
    {
        SceneObject shadow = mTrader.transform!.Find("shadow")!.SceneObject;
        Step();
        Assert.True(shadow.ActiveSelf);

        mData.coreProp.SetProp(PropDefine.jumpId, 1);
        Step();
        Assert.False(shadow.ActiveSelf);

        mData.coreProp.SetProp(PropDefine.jumpId, 0);
        Step();
        Assert.True(shadow.ActiveSelf);

        // If many entities are removed at once, some still exist for several frames.
        mData.isLeaving = true;
        Step();
        Assert.False(shadow.ActiveSelf);
    }

    /// <param name="bindType">Behit for the effect of a hit, and Origin for any other effect.</param>
    /// <param name="attacker">The ID of the entity that has caused the effect, or 0.</param>
    private BaseEffect PlayEffect(BindType bindType, long attacker) =>
        mTrader.PlayEffect(BLOOM, bindType, parent: null, isLoadWait: false, attacker)!;

    private void ChangeLooks(int model, params int[] effects)
    {
        mData.outlook.effectList.Clear();
        mData.outlook.effectList.AddRange(effects);
        mData.outlook.curModel = model;
        Step(3);
    }

    /// <summary>Counts the objects of an effect, on the model and elsewhere in the scene.</summary>
    private int CountEffects(string name) =>
        CommonHelper.FindChildList(mTrader.transform, name)!.Count +
        CommonHelper.FindChildList(GlobalContext.effectParent.Transform, name)!.Count;

    private static void AssertNear(Vector3 expected, Vector3 actual, float tolerance) =>
        Assert.True(MathHelper.Vector3Equal(expected, actual, tolerance), $"expected {expected}, but was {actual}");

    /// <summary>Returns a row of the table of effects. Changes to it affect all entities.</summary>
    private static EffectConfig GetEffectRow(int id) =>
        ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, id)!;
}
