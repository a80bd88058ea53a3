using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Who is seen, and what of him, whatever becomes of him and in whichever order that is told.</summary>
public sealed class EntityVisibilityTests : FightTest
{
    private const int KESTREL_PET = 401, KESTREL_LOOKS = 3, LANTERN = 9, RAMS_COAT = 103, MIST_CLOAK = 104;
    private const long STRANGER = 100, PET = 101;

    private readonly PlayerEntity mStranger;
    private readonly FightData mData;

    public EntityVisibilityTests()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        mStranger = AddPlayer(DANCER, new(3, 0, 0), STRANGER);
        mData = GetFightData(mStranger);
    }

    /// <summary>His kestrel and his lantern.</summary>
    private BaseEntity[] Company => [Scene.GetObjectById<PetEntity>(PET)!, Lantern];
    private BaseEntity Lantern => Scene.GetObjectById<FollowEntity>(Assert.Single(mData.createHandler.GetFollowList()))!;

    [Theory]
    [InlineData("a cloak")]
    [InlineData("the scripts")]
    [InlineData("another's horse")]
    [InlineData("his death")]
    [InlineData("a crowd")]
    public void Nothing_betrays_who_isnt_seen(string cause)
    {
        BringCompany();
        Hide(cause, true);
        Step(2);
        Assert.False(mStranger.isActive);
        Assert.All(Company, one => Assert.False(one.isActive));
        // The same is asked again of everybody, by whatever changes for all.
        Scene.UpdateEntityMode();
        Assert.All(Company, one => Assert.False(one.isActive));
        Hide(cause, false);
        Step(2);
        Assert.True(mStranger.isActive);
        Assert.All(Company, one => Assert.True(one.isActive));
    }

    private void BringCompany()
    {
        mData.magicalList = [LANTERN];
        AddEntity<PetEntity>(new PetCoreData
        {
            id = PET, etype = EntityType.Pet, configID = KESTREL_PET, belongID = STRANGER, magicalList = [KESTREL_LOOKS],
        }, new(3, 0, 2));
        Until(() => Lantern.isActive, "his lantern");
    }

    private void Hide(string cause, bool isHidden)
    {
        switch (cause)
        {
            case "a cloak" when isHidden:
                mData.buffData.AddBuff(MIST_CLOAK, 1, 0, 9_000_000, 0);
                break;
            case "a cloak":
                mData.buffData.RemoveBuff(MIST_CLOAK);
                break;
            case "the scripts":
                mData.SetHideState(isHidden);
                break;
            case "another's horse":
                mData.SetCarried(isHidden);
                break;
            case "his death":
                mData.coreProp.SetProp(PropDefine.isSoul, isHidden ? 1 : 0);
                break;
            case "a crowd":
                Scene.SendEvent(MgrEvent.OnMaxPlayerChange, isHidden ? 0 : 5);
                mData.isInHide = isHidden;
                break;
        }
    }

    /// <summary>Nobody tells him of it.</summary>
    [Fact]
    public void Whoever_joins_the_team_sees_through_a_cloak_from_then_on()
    {
        BringCompany();
        HeroData hero = Scene.GetHeroData()!;
        mData.buffData.AddBuff(MIST_CLOAK, 1, 0, 9_000_000, 0);
        foreach (long team in (long[])[0, 7, 0, 7])
        {
            hero.coreProp.SetProp(PropDefine.teamId, team);
            mData.coreProp.SetProp(PropDefine.teamId, team);
            Step(2);
            Assert.Equal((team, team > 0, team > 0), (team, mStranger.isActive, Lantern.isActive));
            Assert.True(IsFaded);
        }
        mData.buffData.RemoveBuff(MIST_CLOAK);
        Step(2);
        Assert.Equal((true, false), (mStranger.isActive, IsFaded));
    }

    private bool IsFaded
    {
        get
        {
            Material look = mStranger.transform!.SceneObject.GetInChildren<SkinnedMeshRenderer>(inactive: true)!.SharedMaterial!;
            return look.Has("_Transparency") && look.GetFloat("_Transparency") == 0.5f;
        }
    }

    /// <summary>Where many go at once the last ones wait for their turn, and what goes on around them doesn't bring them back.</summary>
    [Fact]
    public void Who_is_sent_away_isnt_seen_again()
    {
        for (int i = 0; i < 5; i++)
            Scene.RemoveEntity(AddRam(new(i, 0, 5)).id);
        Scene.RemoveEntity(STRANGER);
        Step();
        Assert.True(Scene.IsEntityExist(STRANGER));
        Assert.False(mStranger.isActive);
    }

    /// <summary>A dead beast fades before everybody's eyes.</summary>
    [Fact]
    public void Who_dies_is_seen_until_nothing_is_left_of_him()
    {
        MonsterEntity ram = AddRam(new(0, 0, 3));
        SetHealth(GetFightData(ram), 0);
        Until(() => ram.IsStateOn(State.DISAPPEAR), "its end");
        double end = Time.ExactNow + 0.8;
        Until(() =>
        {
            Assert.True(ram.isActive);
            return Time.ExactNow > end;
        });
    }

    /// <summary>He was told so by whoever changed his clothes meanwhile.</summary>
    [Fact]
    public void Who_looked_like_a_ram_looks_like_himself_though_his_looks_were_told_before()
    {
        string own = mStranger.transform!.Name;
        mData.buffData.AddBuff(RAMS_COAT, 1, 0, 9_000_000, 0);
        Until(() => mStranger.isActive && mStranger.transform!.Name != own, "a ram");
        mData.outlook.curModel = DANCER;
        mData.buffData.RemoveBuff(RAMS_COAT);
        Until(() => mStranger.isActive && mStranger.transform!.Name == own, "himself");
    }
}
