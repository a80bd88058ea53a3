using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Components;

/// <summary>
/// Movement over the ground. There are two strips of it: x from -20 to 10, and x from 15 to 20. Both end at z = 20.
/// </summary>
public sealed class MoveTests : StageTest
{
    private const int MOSSRAM = 21;
    private const int OLD_CAIRN = 23;

    /// <summary>The duration of a frame in seconds.</summary>
    private const float FRAME = 0.125f;
    /// <summary>The speed of a walk to the target.</summary>
    private const float SPEED = 2;
    /// <summary>The target is 5 metres away from the origin.</summary>
    private const int FRAMES_TO_TARGET = (int)(5 / (SPEED * FRAME));
    private const float GROUND_END_X = 10;
    private const float GROUND_END_Z = 20;

    private static readonly Vector3 mTarget = new(3, 0, 4);

    private readonly ComponentOwner mRam;

    public MoveTests()
    {
        OpenBundles("resources_prefab_role*");
        Ground.CreateStrips((-20, GROUND_END_X), (15, 20));
        mRam = ComponentOwner.CreateOwner(Scene, 1);
    }

    private KxMove Move => mRam.Move;
    private Vector3 Position => mRam.Model.position;

    [Fact]
    public void A_walk_starts_when_the_entity_gets_its_model()
    {
        const int FRAMES = 12;
        Move.MoveToPoint(mTarget, SPEED);
        Step(2);
        Assert.False(Move.IsMove());

        // The model is placed on the ground.
        mRam.SetModel(MOSSRAM, new(0, 5, 0));
        Assert.Equal(Vector3.Zero, Position);

        // The walk begins in the first frame, so the model moves from the second one on.
        Step(FRAMES, FRAME);
        Assert.True(Move.IsMove());
        Assert.Equal((FRAMES - 1) * FRAME * SPEED, Position.Length(), 3);
    }

    [Fact]
    public void An_entity_that_gets_another_model_walks_on_to_its_target()
    {
        mRam.SetModel(MOSSRAM, default);
        Move.MoveToPoint(mTarget, SPEED);
        Step(FRAMES_TO_TARGET / 2, FRAME);

        mRam.SetModel(OLD_CAIRN, Position);
        // With each of the two models, the entity only moves from the second frame on.
        Step(FRAMES_TO_TARGET / 2 + 2, FRAME);

        Assert.Equal(mTarget, Position);
        Assert.Equal(1, Vector3.Dot(mRam.Model.forward, Vector3.Normalize(mTarget)), 4);
    }

    [Fact]
    public void The_end_of_a_walk_is_reported_in_each_frame_until_the_walk_is_stopped()
    {
        mRam.SetModel(MOSSRAM, default);
        Move.MoveToPoint(mTarget, SPEED);
        Until(() => mRam.Events.Count > 0, "the end of the walk");

        mRam.Events.Clear();
        Step(3);
        Assert.Equal(["target reached", "target reached", "target reached"], mRam.Events);

        Move.StopMove();
        mRam.Events.Clear();
        Step(3);
        Assert.Empty(mRam.Events);
    }

    [Fact]
    public void A_movement_in_a_direction_ends_at_its_target_or_at_a_wall()
    {
        mRam.SetModel(MOSSRAM, default);

        // The target is 3 metres away, because its height doesn't matter. The movement takes 6 frames of 1/8 second.
        Move.MoveToDir(new(0, 0, 5), speed: 4, target: new(0, 9, 3));
        Step(6, FRAME);
        Assert.Equal(new(0, 0, 3), Position);
        Assert.Equal(["distance covered"], mRam.Events);

        // Without a target, only the end of the ground stops it.
        Move.MoveToDir(new(1, 0, 1), speed: 8, target: default);
        Step(40, FRAME);
        Assert.Equal(GROUND_END_X, Position.X, 3);
        Assert.Equal(GROUND_END_Z, Position.Z, 3);
        Assert.Single(mRam.Events);

        // A walk to a point replaces it.
        Move.MoveToPoint(new(9, 0, 19), speed: 8);
        Step(4, FRAME);
        Assert.Equal(new(9, 0, 19), Position);
    }

    /// <param name="x">9 is on the first strip, 12 is between both strips, and 18 is on the second one.</param>
    /// <param name="height">The height of the target. A target above the ground can be reached, too.</param>
    [Theory]
    [InlineData(9, 3, true)]
    [InlineData(12, 0, false)]
    [InlineData(18, 0, false)]
    public void A_walk_to_a_point_that_cannot_be_reached_ends_as_near_as_possible(float x, float height, bool isReachable)
    {
        Vector3 target = new(x, height, 0);
        // Without a model, there is no path.
        Assert.False(Move.CanReach(target));
        Assert.Null(Move.CalculatePath(target));

        mRam.SetModel(MOSSRAM, default);
        Assert.Equal(isReachable, Move.CanReach(target));
        Vector3 pathEnd = Move.CalculatePath(target)![^1];

        Move.MoveToPoint(target, speed: 10);
        Step(12, FRAME);
        Assert.Equal(pathEnd, Position);
        Assert.Equal("target reached", mRam.Events[0]);
    }

    /// <summary>Other code that moves the entity uses these two methods to find out where it can go.</summary>
    [Fact]
    public void A_step_ends_at_the_end_of_the_ground_but_placing_the_entity_elsewhere_does_not()
    {
        Vector3 otherStrip = new(18, 0, 0);
        mRam.SetModel(MOSSRAM, default);

        Assert.True(Move.UpdateNextPosition(otherStrip));
        Assert.Equal(GROUND_END_X, Move.GetNextPosition().X, 3);

        Move.UpdateToPoint(otherStrip);
        Assert.Equal(otherStrip, Move.GetNextPosition());
    }

    [Fact]
    public void An_obstacle_blocks_others_and_does_not_walk_until_it_is_removed()
    {
        mRam.SetModel(MOSSRAM, new(5, 0, 0));
        Move.UpdateToObstruct(center: new(0, 1, 0), size: new(2, 2, 2));
        ComponentOwner other = ComponentOwner.CreateOwner(Scene, 2);
        other.SetModel(MOSSRAM, default);
        Assert.False(other.Move.CanReach(new(5, 0, 0)));

        // The obstacle can't walk, so a walk places it at the target at once.
        Vector3 target = new(-5, 0, 3);
        Assert.False(Move.UpdateNextPosition(new(1, 0, 0)));
        Move.MoveToPoint(target, speed: 1);
        Step();
        Assert.Equal(target, Position);
        Assert.Equal(["target reached"], mRam.Events);

        SceneObject model = mRam.Model.modelObject!;
        mRam.DestroyComponents();
        Assert.Null(model.GetComponent<NavAgent>());
        Assert.True(other.Move.CanReach(target));
    }

    /// <summary>In each frame, an entity that moves updates its walk, its path through the air and its state machine.</summary>
    [Fact]
    public void The_components_that_move_an_entity_allocate_nothing()
    {
        const float WALK_SPEED = 0.01f;
        mRam.SetModel(MOSSRAM, default);
        // The walk and the path are so slow that they don't end during the test. This path leads straight along x, at a
        // tenth of the speed of the walk.
        const string SLOW_PATH = "[[1, true], [0.001, 0, 0, 0, 0]]";
        mRam.Track.GoPath(SLOW_PATH, onEnd: null);
        Move.MoveToDir(Vector3.UnitX, WALK_SPEED, target: default);
        PetSM stateMachine = CreateComponent(new PetSM(), new KxListener());
        stateMachine.AddData(DataDefine.Root, null);
        stateMachine.SetCurState(State.RUN);
        stateMachine.SetParamValue(ParamConst.B_MOVE, true);

        // The managers of the scene still allocate something while they start. After that, there must be frames without any
        // allocation, or this line fails after a while.
        Until(() => MeasureAllocations(frames: 100) == 0, "frames without allocations");

        Assert.Equal(State.RUN, stateMachine.GetCurState());
        // At least 100 frames have passed, which take more than 3 seconds.
        Assert.True(Position.X > 3 * WALK_SPEED);

        long MeasureAllocations(int frames)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < frames; i++)
            {
                // Entities also pass their health to the state machine.
                stateMachine.SetParamValue(ParamConst.N_HP, 5L);
                stateMachine.Loop();
                Step();
            }
            return GC.GetAllocatedBytesForCurrentThread() - before;
        }
    }
}
