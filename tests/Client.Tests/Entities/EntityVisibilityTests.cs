using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// When other entities are visible, and what they look like then. Most tests are about a player with a pet and a lantern
/// that follows the player.
/// </summary>
public sealed class EntityVisibilityTests : FightTest
{
    private const long PLAYER_ID = 100;
    private const long PET_ID = 101;

    private const int KESTREL_PET = 401;
    /// <summary>An item that gives a pet the model of a kestrel.</summary>
    private const int KESTREL_LOOKS = 3;
    private const int LANTERN = 9;
    /// <summary>The duration of buffs in milliseconds. No test lasts so long.</summary>
    private const int LONG_DURATION = 9_000_000;

    private readonly PlayerEntity mPlayer;
    private readonly FightData mData;

    public EntityVisibilityTests()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        WaitForHero();
        mPlayer = AddPlayer(DANCER, new(3, 0, 0), PLAYER_ID);
        mData = GetFightData(mPlayer);
    }

    public enum HideReason
    {
        /// <summary>A buff makes the player invisible.</summary>
        MistCloak,
        Scripts,
        /// <summary>The player rides as the passenger of another one, whose model shows both.</summary>
        Passenger,
        /// <summary>The player is dead and walks about as a soul.</summary>
        Soul,
        /// <summary>There are too many other players.</summary>
        Crowd,
    }

    private BaseEntity Pet => Scene.GetObjectById<PetEntity>(PET_ID)!;
    private BaseEntity Lantern => Scene.GetObjectById<FollowEntity>(Assert.Single(mData.createHandler.GetFollowList()))!;

    [Theory]
    [InlineData(HideReason.MistCloak)]
    [InlineData(HideReason.Scripts)]
    [InlineData(HideReason.Passenger)]
    [InlineData(HideReason.Soul)]
    [InlineData(HideReason.Crowd)]
    public void The_pet_and_the_followers_of_a_hidden_player_are_hidden_too(HideReason reason)
    {
        AddPetAndLantern();

        SetHidden(reason, isHidden: true);
        Step(2);
        Assert.False(mPlayer.isActive);
        Assert.False(Pet.isActive);
        Assert.False(Lantern.isActive);

        // This updates the visibility of all entities.
        Scene.UpdateEntityMode();
        Assert.False(Pet.isActive);
        Assert.False(Lantern.isActive);

        SetHidden(reason, isHidden: false);
        Step(2);
        Assert.True(mPlayer.isActive);
        Assert.True(Pet.isActive);
        Assert.True(Lantern.isActive);
    }

    private void AddPetAndLantern()
    {
        mData.magicalList = [LANTERN];
        AddEntity<PetEntity>(new PetCoreData
        {
            id = PET_ID, etype = EntityType.Pet, configID = KESTREL_PET, belongID = PLAYER_ID, magicalList = [KESTREL_LOOKS],
        }, new(3, 0, 2));
        Until(() => Lantern.isActive, "the lantern");
    }

    private void SetHidden(HideReason reason, bool isHidden)
    {
        switch (reason)
        {
            case HideReason.MistCloak when isHidden:
                AddBuff(MIST_CLOAK);
                break;
            case HideReason.MistCloak:
                mData.buffData.RemoveBuff(MIST_CLOAK);
                break;
            case HideReason.Scripts:
                mData.SetFullyHidden(isHidden);
                break;
            case HideReason.Passenger:
                mData.SetCarried(isHidden);
                break;
            case HideReason.Soul:
                mData.coreProp.SetProp(PropDefine.isSoul, isHidden ? 1 : 0);
                break;
            case HideReason.Crowd:
                Scene.SendEvent(MgrEvent.OnMaxPlayerChange, isHidden ? 0 : 5);
                mData.isInHide = isHidden;
                break;
        }
    }

    [Fact]
    public void An_invisible_player_is_visible_and_half_transparent_as_long_as_it_is_in_the_heros_team()
    {
        const long NO_TEAM = 0, TEAM = 7;
        AddPetAndLantern();
        HeroData hero = Scene.GetHeroData()!;
        AddBuff(MIST_CLOAK);

        foreach (long team in (long[])[NO_TEAM, TEAM, NO_TEAM, TEAM])
        {
            hero.coreProp.SetProp(PropDefine.teamId, team);
            mData.coreProp.SetProp(PropDefine.teamId, team);
            Step(2);

            bool isExpected = team == TEAM;
            Assert.Equal(isExpected, mPlayer.isActive);
            Assert.Equal(isExpected, Lantern.isActive);
            Assert.True(IsHalfTransparent());
        }

        mData.buffData.RemoveBuff(MIST_CLOAK);
        Step(2);
        Assert.True(mPlayer.isActive);
        Assert.False(IsHalfTransparent());
    }

    private bool IsHalfTransparent()
    {
        const string TRANSPARENCY = "_Transparency";
        SceneObject model = mPlayer.transform!.SceneObject;
        Material material = model.GetInChildren<SkinnedMeshRenderer>(inactive: true)!.SharedMaterial!;
        return material.Has(TRANSPARENCY) && material.GetFloat(TRANSPARENCY) == 0.5f;
    }

    /// <summary>One entity is removed in each frame, so the last ones have to wait.</summary>
    [Fact]
    public void An_entity_that_waits_for_its_removal_stays_hidden()
    {
        for (int i = 0; i < 5; i++)
            Scene.RemoveEntity(AddRam(new(i, 0, 5)).id);
        Scene.RemoveEntity(PLAYER_ID);

        Step();

        Assert.True(Scene.IsEntityExist(PLAYER_ID));
        Assert.False(mPlayer.isActive);
    }

    [Fact]
    public void A_dead_monster_is_visible_while_it_fades_out()
    {
        MonsterEntity ram = AddRam(new(0, 0, 3));
        SetHealth(GetFightData(ram), 0);
        Until(() => ram.IsStateOn(State.DISAPPEAR), "the state in which it fades out");

        // The fade takes a second.
        double end = Time.ExactNow + 0.8;
        while (Time.ExactNow <= end)
        {
            Step();
            Assert.True(ram.isActive);
        }
    }

    [Fact]
    public void After_a_transformation_a_player_has_its_own_model_even_if_that_was_set_before_the_end()
    {
        string ownModel = mPlayer.transform!.Name;
        AddBuff(RAMS_COAT);
        Until(() => mPlayer.isActive && mPlayer.transform!.Name != ownModel, "the model of a ram");

        // A change of clothes during the transformation sets the model, too.
        mData.outlook.curModel = DANCER;
        mData.buffData.RemoveBuff(RAMS_COAT);

        Until(() => mPlayer.isActive && mPlayer.transform!.Name == ownModel, "the player's own model");
    }

    private void AddBuff(int buff) => mData.buffData.AddBuff(buff, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
}
