using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class EntityMovementTests : EntityTest
{
    private const float SPEED = 2;

    private readonly NpcEntity mTrader;
    private readonly EntityData mData;

    public EntityMovementTests()
    {
        mTrader = AddTrader();
        mData = GetData(mTrader);
        mData.coreProp.SetProp(PropDefine.speed, SPEED);
        Step(2);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void It_runs_to_a_point_and_stands_there(bool isStraight)
    {
        mTrader.MoveToPoint(new(0, 7, 0), false, isStraight);
        Step(2);
        Assert.True(mTrader.IsStateOn(State.STAND));

        Vector3 target = new(3, 0, 0);
        mTrader.MoveToPoint(target, false, isStraight);
        Step(16);
        Assert.True(mTrader.IsStateOn(State.RUN));
        Assert.InRange(mTrader.position.X, 0.8f, 1.2f);
        Assert.Equal(mTrader.position.X, mData.coreData.position.X, 0.1);
        Assert.Equal(1, mTrader.forward.X, 2);
        Step(40);
        Assert.True(mTrader.IsStateOn(State.STAND));
        Assert.True(MathHelper.Vector3Equal(target, mTrader.position));
        Assert.Equal("stand", Motion());
    }

    /// <summary>What slows somebody may add up to more than his own speed.</summary>
    [Theory]
    [InlineData(-3, false)]
    [InlineData(-3, true)]
    [InlineData(1e30f, false)]
    [InlineData(1e30f, true)]
    public void Nobody_goes_backwards_or_off_the_land_however_slow_or_fast_he_is_said_to_be(float speed, bool isToPoint)
    {
        mData.coreProp.SetProp(PropDefine.speed, speed);
        if (isToPoint)
            mTrader.MoveToPoint(new(3, 0, 0), false, false);
        else
            mTrader.MoveToDir(Vector3.UnitX, default, true);
        Step(10);
        Assert.InRange(mTrader.position.X, 0, 100);
        mData.coreProp.SetProp(PropDefine.speed, SPEED);
        Vector3 before = mTrader.position;
        mTrader.MoveToDir(-Vector3.UnitX, default, true);
        Step(10);
        Assert.InRange(before.X - mTrader.position.X, 0.3f, 1);
    }

    [Fact]
    public void Who_may_not_walk_stays_unless_he_must()
    {
        mTrader.SetParamValue(ParamConst.B_LOCK_MOVE, true);
        mTrader.MoveToPoint(new(3, 0, 0), false, false);
        mTrader.MoveToDir(Vector3.UnitX, default, true);
        Step(10);
        Assert.Equal(0, mTrader.position.X);
        mTrader.MoveToPoint(new(3, 0, 0), true, false);
        Step(10);
        Assert.InRange(mTrader.position.X, 0.3f, 1);
    }

    [Fact]
    public void Whom_nobody_sees_is_there_at_once_and_so_is_who_has_no_speed_to_go_straight()
    {
        mTrader.inView = false;
        mTrader.MoveToPoint(new(3, 0, 4), false, false);
        Assert.Equal(new(3, 0, 4), mTrader.position);

        mTrader.inView = true;
        mData.coreProp.SetProp(PropDefine.speed, 0f);
        mTrader.MoveToPoint(new(5, 0, 4), false, true);
        Step(3);
        Assert.Equal(new(5, 0, 4), mTrader.position);
        Assert.True(mTrader.IsStateOn(State.STAND));
    }

    [Theory]
    [InlineData(40, false)]
    [InlineData(50, true)]
    public void A_small_turn_on_the_way_is_smooth_and_a_great_one_is_made_at_once(float degrees, bool isAtOnce)
    {
        var direction = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, degrees, 0)));
        mTrader.MoveToDir(Vector3.UnitZ, default, true);
        Step(2);
        mTrader.MoveToDir(direction, default, true);
        Assert.Equal(isAtOnce ? 0 : degrees, Angles.GetAngle(mTrader.forward, direction), 1);
        Step(5);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, direction), 1);
        mTrader.StopMove();
        Step(2);
        Assert.True(mTrader.IsStateOn(State.STAND));
    }

    /// <summary>Whatever it is doing: the data knows better.</summary>
    [Fact]
    public void What_its_data_demands_happens_at_once()
    {
        mTrader.SetParamValue(ParamConst.B_LOCK_MOVE, true);
        mData.moveHandler.SetDir(Vector3.UnitX, 3);
        Step(10);
        Assert.Equal(1, mTrader.position.X, 1);
        mData.moveHandler.StopMove();
        mData.moveHandler.SetTaget(new(1, 0, 1), 3);
        Step(30);
        Assert.True(MathHelper.Vector3Equal(new(1, 0, 1), mTrader.position));

        mData.rotateHandler.SetRotation(Angles.ToRotation(new(0, 180, 0)));
        Step(3);
        Assert.InRange(Angles.GetAngle(mTrader.forward, -Vector3.UnitZ), 1, 170);
        Step(6);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, -Vector3.UnitZ), 1);

        mData.moveHandler.isFaceOn = false;
        mData.moveHandler.SetDir(Vector3.UnitX, 3);
        Step(10);
        Assert.Equal(2, mTrader.position.X, 1);
        Assert.Equal(0, Angles.GetAngle(mTrader.forward, -Vector3.UnitZ), 1);
    }

    [Fact]
    public void A_throw_ends_at_its_point_or_where_the_ground_does()
    {
        Fly(new(4, 0, 0));
        Step(8);
        Assert.InRange(mTrader.position.X, 2, 3.9f);
        Step(12);
        Assert.True(MathHelper.Vector3Equal(new(4, 0, 0), mTrader.position));

        // On the way the same point again is no order, from elsewhere it is.
        mTrader.position = default;
        Fly(new(4, 0, 0));
        Step(8);
        mData.moveHandler.SetTween(new(4, 0, 0));
        Step(2);
        Assert.InRange(mTrader.position.X, 2, 3.9f);
        Step(12);
        Assert.Equal(4, mTrader.position.X, 2);
        mTrader.position = new(18, 0, 0);
        Fly(new(25, 0, 0));
        Step(20);
        Assert.Equal(20, mTrader.position.X, 2);
    }

    [Fact]
    public void It_is_placed_on_the_ground_if_there_is_any_near()
    {
        mTrader.position = new(2, 6, 2);
        Assert.Equal(new(2, 0, 2), mTrader.position);
        mTrader.Transmit(1, new(60, 5, 0));
        Assert.Equal(new(60, 5, 0), mTrader.position);
    }

    private void Fly(Vector3 target)
    {
        (mData.flyHandler.pos, mData.flyHandler.duration) = (target, 0.5f);
        mData.flyHandler.DirtyData();
    }

    private string Motion() => mTrader.transform!.GetComponent<AnimationPlayer>()!.First(motion => motion.Enabled).Name;
}
