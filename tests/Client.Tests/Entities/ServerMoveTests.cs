using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// How an entity follows the moves that the server sends. Each test starts with a player at the origin who looks along z.
/// </summary>
public sealed class ServerMoveTests : FightTest
{
    private const float SPEED = 5;
    /// <summary>Metres between an entity and its target after it has arrived.</summary>
    private const float TOLERANCE = 0.05f;
    /// <summary>An entity walks 0.1 seconds past a target where it doesn't stop.</summary>
    private const float LOOKAHEAD = 0.1f * SPEED;
    /// <summary>While a skill moves an entity, it may be this many metres away from its position on the server.</summary>
    private const float MAX_SKILL_DEVIATION = 0.8f;
    /// <summary>Frames in which a player can walk some ten metres.</summary>
    private const int LONG_WALK = 70;

    private readonly PlayerEntity mPlayer;

    public ServerMoveTests()
    {
        mPlayer = AddPlayer(DANCER, default, id: 100);
        GetData(mPlayer).coreProp.SetProp(PropDefine.speed, SPEED);
    }

    private float Speed => GetData(mPlayer).coreProp.GetFloatProp(PropDefine.speed, true);

    /// <summary>At this speed, an entity may be 4 metres away from its position on the server.</summary>
    [Theory]
    [InlineData(3, false)]
    [InlineData(4.1f, true)]
    public void An_entity_walks_to_its_target_and_is_first_placed_nearer_if_it_is_too_far_behind(float distance, bool isPlaced)
    {
        mPlayer.FollowServer(new(Position: new(distance, 0, 0), Target: new(6, 0, 0), SPEED, Forward: null));

        Assert.Equal(isPlaced ? distance : 0, mPlayer.position.X);
        Assert.Equal(SPEED, Speed);

        // As long as the server doesn't report a stop, the entity walks a little past its target.
        Step(LONG_WALK);
        Assert.Equal(6 + LOOKAHEAD, mPlayer.position.X, TOLERANCE);
    }

    [Fact]
    public void An_entity_that_a_skill_moves_is_placed_at_its_server_position_even_if_that_is_near()
    {
        Vector3 target = new(6, 0, 0);
        const float ALLOWED = MAX_SKILL_DEVIATION - 0.1f, TOO_FAR = MAX_SKILL_DEVIATION + 0.2f;

        mPlayer.FollowServer(new(Position: new(ALLOWED, 0, 0), Target: target, SPEED, Forward: null, IsSkilling: true));
        Assert.Equal(0, mPlayer.position.X);

        mPlayer.FollowServer(new(Position: new(TOO_FAR, 0, 0), Target: target, SPEED, Forward: null, IsSkilling: true));
        Assert.Equal(TOO_FAR, mPlayer.position.X);

        // As long as the server doesn't report a stop, the entity moves a little past its target. Skills use the moveHandler
        // for this, and not a normal walk.
        float expectedEnd = target.X + LOOKAHEAD;
        Assert.Equal(expectedEnd, GetData(mPlayer).moveHandler.targetPos.X);
        Step(LONG_WALK);
        Assert.Equal(expectedEnd, mPlayer.position.X, TOLERANCE);
    }

    [Fact]
    public void Differences_in_height_do_not_count()
    {
        const float HEIGHT = 50;

        mPlayer.FollowServer(new(Position: new(0, HEIGHT, 0), Target: new(6, HEIGHT, 0), SPEED, Forward: null));

        Assert.Equal(default, mPlayer.position);
        // As long as the server doesn't report a stop, the entity walks a little past its target.
        Step(LONG_WALK);
        Assert.Equal(6 + LOOKAHEAD, mPlayer.position.X, TOLERANCE);
    }

    [Fact]
    public void An_entity_without_speed_is_placed_exactly_where_the_server_has_it()
    {
        mPlayer.FollowServer(new(Position: new(0.5f, 0, 0), Target: new(6, 0, 0), Speed: 0, Forward: null));

        Assert.Equal(0.5f, mPlayer.position.X);
        Assert.Equal(0, Speed);
        Step(LONG_WALK);
        Assert.Equal(0.5f, mPlayer.position.X);
    }

    [Fact]
    public void An_entity_with_negative_speed_stays_where_it_is()
    {
        mPlayer.FollowServer(new(Position: new(3.9f, 0, 0), Target: new(6, 0, 0), Speed: -1, Forward: null));

        Assert.Equal(0, mPlayer.position.X);
        Assert.Equal(-1, Speed);
        Step(LONG_WALK);
        Assert.Equal(0, mPlayer.position.X);
    }

    [Fact]
    public void An_entity_that_is_at_its_target_stands_still()
    {
        // The player is at the origin, and the target is straight above it. Differences in height don't count.
        mPlayer.FollowServer(new(Position: new(0, 3, 0), Target: new(0, 9, 0), SPEED, Forward: null));

        Assert.Equal(0, Speed);
        Step(LONG_WALK);
        Assert.Equal(default, mPlayer.position);
        // The player still looks along z.
        Assert.Equal(1, mPlayer.forward.Z, TOLERANCE);
    }

    [Fact]
    public void A_move_with_a_direction_ends_at_its_target()
    {
        mPlayer.FollowServer(new(Position: default, Target: new(3, 0, 0), SPEED, Forward: Vector3.UnitZ));
        Step(LONG_WALK);

        Assert.Equal(3, mPlayer.position.X, TOLERANCE);
        Assert.Equal(1, mPlayer.forward.Z, TOLERANCE);
    }

    /// <param name="offset">The metres from the entity to the position where it has to stop. Negative if that is behind the entity.</param>
    [Theory]
    // At this speed, an entity may run up to 1.5 metres too far. It stays where it is then.
    [InlineData(-0.8f, false)]
    [InlineData(-1.8f, true)]
    [InlineData(0.8f, true)]
    public void A_running_entity_does_not_turn_around_for_a_stop_that_it_has_just_passed(float offset, bool isReached)
    {
        mPlayer.FollowServer(new(Position: default, Target: new(9, 0, 0), SPEED, Forward: null));
        Until(() => mPlayer.position.X > 2, "the run");
        float start = mPlayer.position.X;
        Vector3 target = new(start + offset, 0, 0);

        mPlayer.FollowServer(new(Position: target, Target: target, SPEED, Forward: null));
        Step(LONG_WALK);

        Assert.Equal(isReached ? target.X : start, mPlayer.position.X, TOLERANCE);
    }

    [Fact]
    public void A_standing_entity_walks_to_a_stop_position_behind_it()
    {
        Vector3 target = new(0, 0, -0.8f);

        mPlayer.FollowServer(new(Position: target, Target: target, SPEED, Forward: null));
        Step(LONG_WALK);

        Assert.Equal(target.Z, mPlayer.position.Z, TOLERANCE);
    }

    /// <summary>The server sends no speed for a stunned entity. Here it still has to walk a short distance.</summary>
    [Fact]
    public void An_entity_that_is_stunned_on_its_way_walks_to_where_it_stops()
    {
        Vector3 stop = new(0.5f, 0, 0);
        mPlayer.FollowServer(new(Position: default, Target: new(6, 0, 0), SPEED, Forward: null));

        mPlayer.FollowServer(new(Position: stop, Target: stop, Speed: 0, Forward: Vector3.UnitX));

        Assert.Equal(0, mPlayer.position.X);
        Assert.Equal(SPEED, Speed);
        Step(LONG_WALK);
        Assert.Equal(stop.X, mPlayer.position.X, TOLERANCE);
    }

    [Fact]
    public void An_entity_that_moves_out_of_view_is_on_its_way_when_it_comes_into_view()
    {
        mPlayer.inView = false;
        mPlayer.FollowServer(new(Position: new(2, 0, 0), Target: new(6, 0, 0), SPEED, Forward: Vector3.UnitZ));

        // In these frames the player comes into view again.
        Step(5);
        Assert.True(mPlayer.IsStateOn(State.RUN));
        Assert.InRange(mPlayer.position.X, 2, 3.5f);

        Step(LONG_WALK);
        Assert.True(mPlayer.IsStateOn(State.STAND));
        Assert.Equal(6, mPlayer.position.X, TOLERANCE);
        Assert.Equal(1, mPlayer.forward.Z, TOLERANCE);
    }
}
