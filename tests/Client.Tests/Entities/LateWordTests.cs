/*
 * Feeds server messages about moves, deaths, health and revivals into a running scene, then checks
 * that the hero, another player or a monster ends up in a usable state. Each message goes through
 * Tell, which passes it to the shared mServer, sends it and steps the scene twice, so its first
 * effects are in place when Tell returns. Slower effects are awaited with Until or Pass. The order
 * of messages within a test matters, because later expectations build on values sent earlier.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>What a server says comes late, twice, or at the wrong moment, as after any hiccup of the line.</summary>
public sealed class LateWordTests : FightTest
{
    private const long ID = 100;

    private readonly ServerEvents mServer = new();

    /// <summary>
    /// Looked up on each access, so after a change of scene it gives the current data and not an
    /// object from before.
    /// </summary>
    private HeroData Hero => Scene.GetHeroData()!;

    /// <summary>He is where he was to go, or is to go on without any speed.</summary>
    [Theory]
    [InlineData(0, 450L)]
    [InlineData(0, 0L)]
    [InlineData(2, 0L)]
    [InlineData(-1, 0L)]
    public void Whatever_is_said_of_his_way_the_hero_can_walk_on(float target, long speed)
    {
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        Move(HERO, default, new(target, 0, 0), speed);
        Step(60);
        // The move that was told runs along X only, so a Z above 1 must come from the joystick.
        Scene.JoystickControl(Vector3.UnitZ);
        Until(() => Hero.coreData.position.Z > 1, "his way on");
    }

    [Theory]
    [InlineData(HERO)]
    [InlineData(ID)]
    public void Who_is_told_to_have_life_again_lives(long id)
    {
        if (id == ID)
            EnterPlayer(DANCER, new(3, 0, 0), ID);
        Until(() => Scene.GetObjectById<PlayerEntity>(id) is { isActive: true }, "the player");
        var player = Scene.GetObjectById<PlayerEntity>(id)!;
        Tell(AOIType.EntityDie, id, ("isSoul", 0));
        Until(() => player.IsStateOn(State.DIE), "his death");
        FighterOf(player).dieHandler.killerID = 5;

        // No EntityRevive is sent here: health of 300 out of 1000 must be enough to end the death.
        Tell(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", 300));
        Until(() => player.IsStateOn(State.STAND), "his feet");
        Assert.Equal((false, true), (DataOf(player).isDead, player.CanAttack()));
        FighterOf(player).dieHandler.killerID = 6;
        Assert.Equal(6, FighterOf(player).dieHandler.killerID);
        player.MoveToPoint(player.position + Vector3.UnitX, false, false);
        Until(() => player.IsStateOn(State.RUN), "his way");
    }

    /// <summary>It had vanished by then, or was about to.</summary>
    [Theory]
    [InlineData(AOIType.EntityRevive, 2)]
    [InlineData(AOIType.EntityHp, 2)]
    [InlineData(AOIType.EntityHp, 0.5)]
    public void A_beast_that_lives_again_is_seen_again(AOIType word, double seconds)
    {
        Open("resources_shader*");
        MonsterEntity ram = EnterRam(new(3, 0, 0), ID);
        // Taken before the death, as the look that must come back exactly.
        string usual = Look();
        Tell(AOIType.EntityDie, ID, ("isSoul", 0));
        Until(() => ram.IsStateOn(State.DISAPPEAR), "its end");
        Pass(seconds);
        // Proves that the death has changed the materials; otherwise the comparison at the end
        // would pass without any restoring.
        Assert.NotEqual(usual, Look());

        Tell(word, ID, ("hpMax", 1000), ("hp", 300));
        Until(() => ram.IsStateOn(State.STAND), "its feet");
        // Leaves time for a vanishing effect that is still running to show itself before the look
        // is compared.
        Pass(2);
        Assert.Equal((usual, true, false), (Look(), ram.isActive, DataOf(ram).isForbid));

        // Joins shader name and transparency of each material, so a difference in a single one
        // changes the string.
        string Look() => string.Join(' ', ram.transform!.SceneObject.GetInChildren<SkinnedMeshRenderer>()!.SharedMaterials
            .Select(look => $"{look!.Shader!.Name} {look.GetFloat("_Transparency")}"));
    }

    /// <summary>The server needn't repeat it when he goes to another place.</summary>
    [Fact]
    public void What_the_hero_hears_of_himself_he_knows_in_the_next_place_too()
    {
        Tell(AOIType.EntityInfoChanged, HERO, ("extraAttr", ServerEvents.Record((PropDefine.teamId, 77L))));
        Tell(AOIType.EntityHp, HERO, ("hpMax", 1200), ("hp", 300));
        ChangeScene();
        Assert.Equal((77, 1200, 300, false), (Get(PropDefine.teamId), Get(PropDefine.hpMax), Get(PropDefine.hp), Hero.isDead));
        Tell(AOIType.EntityDie, HERO, ("isSoul", 1));
        ChangeScene();
        Assert.Equal((0, true, true), (Get(PropDefine.hp), Hero.isDead, Hero.IsSoulState()));
        Tell(AOIType.EntityRevive, HERO);
        ChangeScene();
        // The revival carries no numbers, so the health of 1200 comes from the hpMax sent before
        // the first change of scene.
        Assert.Equal((1200, false, false), (Get(PropDefine.hp), Hero.isDead, Hero.IsSoulState()));

        long Get(string name) => Hero.coreProp.GetLongProp(name);
        void ChangeScene()
        {
            Scene.DoChangeBefore();
            Scene.CreateHero();
            Step(3);
        }
    }

    private void Tell(AOIType type, long id, params (string, object)[] values)
    {
        mServer.Around(type, id, values);
        mServer.Send();
        Step(2);
    }

    private void Move(long id, Vector3 now, Vector3 target, long speed) =>
        Tell(AOIType.EntityMove, id, ("cur", now), ("tar", target), ("speed", speed), ("isSkilling", 0));
}
