using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Movement of an entity: a trader who starts at the origin. The ground ends at x = 20 and at x = -20. A frame takes a
/// thirtieth of a second.
/// </summary>
public sealed class EntityMovementTests : EntityTest
{
    /// <summary>The speed in metres per second.</summary>
    private const float SPEED = 2;
    /// <summary>The speed in metres per second of movements that the entity's data requests.</summary>
    private const float REQUESTED_SPEED = 3;
    private const float GROUND_END = 20;

    private readonly NpcEntity mTrader;
    private readonly EntityData mData;

    public EntityMovementTests()
    {
        mTrader = AddTrader();
        mData = GetData(mTrader);
        mData.coreProp.SetProp(PropDefine.speed, SPEED);
        Step(2);
    }

    /// <param name="isStraight">True to ignore obstacles.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_entity_runs_to_a_point_and_stands_there(bool isStraight)
    {
        // The entity is already below this point.
        mTrader.MoveToPoint(new(0, 7, 0), isForce: false, isStraight);
        Step(2);
        Assert.True(mTrader.IsStateOn(State.STAND));

        // Half a second later, the entity has moved by about one metre.
        Vector3 target = new(3, 0, 0);
        mTrader.MoveToPoint(target, isForce: false, isStraight);
        Step(16);
        Assert.True(mTrader.IsStateOn(State.RUN));
        Assert.InRange(mTrader.position.X, 0.8f, 1.2f);
        Assert.Equal(mTrader.position.X, mData.coreData.position.X, 0.1);
        Assert.Equal(1, mTrader.forward.X, 2);

        Step(40);
        Assert.True(mTrader.IsStateOn(State.STAND));
        Assert.True(MathHelper.Vector3Equal(target, mTrader.position));
        Assert.Equal("stand", GetMotion());
    }

    /// <summary>Buffs that slow an entity can add up to more than its speed.</summary>
    [Theory]
    [InlineData(-3, false)]
    [InlineData(-3, true)]
    [InlineData(1e30f, false)]
    [InlineData(1e30f, true)]
    public void A_negative_or_very_high_speed_moves_an_entity_neither_backwards_nor_off_the_ground(float speed, bool isToPoint)
    {
        mData.coreProp.SetProp(PropDefine.speed, speed);
        if (isToPoint)
            WalkTo(mTrader, new(3, 0, 0));
        else
            MoveTowards(Vector3.UnitX);
        Step(10);
        Assert.InRange(mTrader.position.X, 0, 100);

        // With a normal speed, the entity can walk again.
        mData.coreProp.SetProp(PropDefine.speed, SPEED);
        Vector3 start = mTrader.position;
        MoveTowards(-Vector3.UnitX);
        Step(10);
        Assert.InRange(start.X - mTrader.position.X, 0.3f, 1);
    }

    [Fact]
    public void A_locked_entity_only_moves_if_it_is_forced_to()
    {
        Vector3 target = new(3, 0, 0);
        mTrader.SetParamValue(ParamConst.B_LOCK_MOVE, true);
        WalkTo(mTrader, target);
        MoveTowards(Vector3.UnitX);
        Step(10);
        Assert.Equal(0, mTrader.position.X);

        mTrader.MoveToPoint(target, isForce: true, isIngroneObstruct: false);
        Step(10);
        Assert.InRange(mTrader.position.X, 0.3f, 1);
    }

    [Fact]
    public void An_entity_is_placed_at_its_target_if_it_is_out_of_view_or_has_no_speed_for_a_straight_move()
    {
        mTrader.inView = false;
        WalkTo(mTrader, new(3, 0, 4));
        Assert.Equal(new(3, 0, 4), mTrader.position);

        mTrader.inView = true;
        mData.coreProp.SetProp(PropDefine.speed, 0f);
        // With isIngroneObstruct, the entity ignores obstacles and moves straight.
        mTrader.MoveToPoint(new(5, 0, 4), isForce: false, isIngroneObstruct: true);
        Step(3);
        Assert.Equal(new(5, 0, 4), mTrader.position);
        Assert.True(mTrader.IsStateOn(State.STAND));
    }

    /// <param name="degrees">The angle between the old and the new direction. The limit for a gradual turn is 45 degrees.</param>
    [Theory]
    [InlineData(40, false)]
    [InlineData(50, true)]
    public void A_moving_entity_turns_gradually_by_small_angles_and_at_once_by_large_ones(float degrees, bool isAtOnce)
    {
        var direction = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, degrees, 0)));
        MoveTowards(Vector3.UnitZ);
        Step(2);

        MoveTowards(direction);
        Assert.Equal(isAtOnce ? 0 : degrees, Angles.GetAngle(mTrader.forward, direction), 1);

        Step(5);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, direction), 1);

        mTrader.StopMove();
        Step(2);
        Assert.True(mTrader.IsStateOn(State.STAND));
    }

    [Fact]
    public void A_movement_that_the_data_of_an_entity_requests_happens_even_if_the_entity_is_locked()
    {
        mTrader.SetParamValue(ParamConst.B_LOCK_MOVE, true);

        // 10 frames are a third of a second, so the entity moves by one metre.
        mData.moveHandler.SetDir(Vector3.UnitX, REQUESTED_SPEED);
        Step(10);
        Assert.Equal(1, mTrader.position.X, 1);

        Vector3 target = new(1, 0, 1);
        mData.moveHandler.StopMove();
        mData.moveHandler.SetTaget(target, REQUESTED_SPEED);
        Step(30);
        Assert.True(MathHelper.Vector3Equal(target, mTrader.position));
    }

    [Fact]
    public void A_turn_that_the_data_of_an_entity_requests_is_gradual_and_happens_even_if_the_entity_is_locked()
    {
        mTrader.SetParamValue(ParamConst.B_LOCK_MOVE, true);

        mData.rotateHandler.SetRotation(Angles.ToRotation(new(0, 180, 0)));
        Step(3);
        Assert.InRange(Angles.GetAngle(mTrader.forward, -Vector3.UnitZ), 1, 170);

        Step(6);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, -Vector3.UnitZ), 1);
    }

    [Fact]
    public void A_movement_that_the_data_of_an_entity_requests_can_leave_its_direction_unchanged()
    {
        Vector3 forward = mTrader.forward;

        // 10 frames are a third of a second, so the entity moves by one metre.
        mData.moveHandler.isFaceOn = false;
        mData.moveHandler.SetDir(Vector3.UnitX, REQUESTED_SPEED);
        Step(10);

        Assert.Equal(1, mTrader.position.X, 1);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, forward), 1);
    }

    [Fact]
    public void A_throw_ends_at_its_target()
    {
        // After 8 of 15 frames, the entity is more than halfway there.
        Throw(new(4, 0, 0));
        Step(8);
        Assert.InRange(mTrader.position.X, 2, 3.9f);

        Step(12);
        Assert.True(MathHelper.Vector3Equal(new(4, 0, 0), mTrader.position));
    }

    /// <summary>The request alone would take the entity to the target in 3 frames. A throw takes 15 frames.</summary>
    [Fact]
    public void A_throw_is_not_affected_by_a_request_for_the_same_target()
    {
        Vector3 target = new(4, 0, 0);

        // The first throw happens without a request. Remember where the entity is after 10 frames.
        Throw(target);
        Step(10);
        float positionWithoutRequest = mTrader.position.X;
        Assert.InRange(positionWithoutRequest, 2, 3.9f);
        Step(10);

        // During the second throw, the request arrives after 8 frames.
        mTrader.position = default;
        Throw(target);
        Step(8);
        mData.moveHandler.SetTween(target);
        Step(2);
        Assert.Equal(positionWithoutRequest, mTrader.position.X, 0.01f);

        Step(12);
        Assert.Equal(target.X, mTrader.position.X, 2);
    }

    [Fact]
    public void A_throw_ends_where_the_ground_ends()
    {
        mTrader.position = new(GROUND_END - 2, 0, 0);

        Throw(new(GROUND_END + 5, 0, 0));
        Step(20);

        Assert.Equal(GROUND_END, mTrader.position.X, 2);
    }

    [Fact]
    public void An_entity_is_placed_on_the_ground_if_there_is_any_nearby()
    {
        mTrader.position = new(2, 6, 2);
        Assert.Equal(new(2, 0, 2), mTrader.position);

        Vector3 farFromGround = new(60, 5, 0);
        mTrader.Transmit(type: 1, farFromGround);
        Assert.Equal(farFromGround, mTrader.position);
    }

    private void MoveTowards(Vector3 direction) => mTrader.MoveToDir(direction, default, faceOn: true);

    /// <summary>Throws the entity to a point within half a second.</summary>
    private void Throw(Vector3 target)
    {
        mData.flyHandler.pos = target;
        mData.flyHandler.duration = 0.5f;
        mData.flyHandler.DirtyData();
    }

    private string GetMotion() => mTrader.transform!.GetComponent<AnimationPlayer>()!.First(motion => motion.Enabled).Name;
}
