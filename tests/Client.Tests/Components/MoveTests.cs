using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Components;

public sealed class MoveTests : StageTest
{
    private const int RAM = 21;
    private const float STEP = 0.125f;

    private readonly ComponentOwner mRam;

    public MoveTests()
    {
        OpenBundles("resources_prefab_role*");
        Ground.CreateStrips((-20, 10), (15, 20));
        mRam = ComponentOwner.CreateOwner(Scene, 1);
    }

    private KxMove Move => mRam.Move;
    private Vector3 Place => mRam.Model.position;

    [Fact]
    public void It_sets_out_when_there_is_a_model_arrives_exactly_and_says_so_until_it_is_stopped()
    {
        Move.MoveToPoint(new(3, 0, 4), 2);
        Step(2);
        Assert.False(Move.IsMove());
        mRam.SetModel(RAM, new(0, 5, 0));
        Assert.Equal(Vector3.Zero, Place);
        Step(12, STEP);
        Assert.True(Move.IsMove());
        Assert.Equal(2 * STEP * 11, Place.Length(), 3);
        // Another model goes on where the last one was.
        mRam.SetModel(23, Place);
        Step(14, STEP);
        Assert.Equal(new(3, 0, 4), Place);
        Assert.Equal(1, Vector3.Dot(mRam.Model.forward, new(0.6f, 0, 0.8f)), 4);
        Assert.InRange(mRam.Events.Count, 2, 9);
        Move.StopMove();
        mRam.Events.Clear();
        Step(3);
        Assert.Empty(mRam.Events);
    }

    /// <summary>Heights don't count for the way.</summary>
    [Fact]
    public void In_a_direction_it_goes_as_far_as_its_target_or_without_end_until_a_wall()
    {
        mRam.SetModel(RAM, default);
        Move.MoveToDir(new(0, 0, 5), 4, new(0, 9, 3));
        Step(6, STEP);
        Assert.Equal((new Vector3(0, 0, 3), "far enough"), (Place, Assert.Single(mRam.Events)));
        Move.MoveToDir(new(1, 0, 1), 8, default);
        Step(40, STEP);
        Assert.Equal(10, Place.X, 3);
        Assert.Equal(20, Place.Z, 3);
        Assert.Single(mRam.Events);
        // A target takes it out of that.
        Move.MoveToPoint(new(9, 0, 19), 8);
        Step(4, STEP);
        Assert.Equal(new(9, 0, 19), Place);
    }

    [Theory]
    [InlineData(9, 3, true)]
    [InlineData(12, 0, false)]
    [InlineData(18, 0, false)]
    public void It_knows_what_it_can_reach_and_goes_as_near_as_it_can(float x, float height, bool isReachable)
    {
        Vector3 target = new(x, height, 0);
        Assert.False(Move.CanReach(target));
        Assert.Null(Move.CalculatePath(target));
        mRam.SetModel(RAM, default);
        Assert.Equal(isReachable, Move.CanReach(target));
        Vector3 end = Move.CalculatePath(target)![^1];
        Move.MoveToPoint(target, 10);
        Step(12, STEP);
        Assert.Equal(end, Place);
        Assert.Equal("there", mRam.Events[0]);
    }

    /// <summary>Whatever else moves the entity asks where the ground lets it.</summary>
    [Fact]
    public void A_step_ends_at_walls_and_a_jump_does_not()
    {
        mRam.SetModel(RAM, default);
        Assert.True(Move.UpdateNextPosition(new(18, 0, 0)));
        Assert.Equal(10, Move.GetNextPosition().X, 3);
        Move.UpdateToPoint(new(18, 0, 0));
        Assert.Equal(new(18, 0, 0), Move.GetNextPosition());
    }

    [Fact]
    public void What_stands_in_the_way_does_not_walk_itself_and_leaves_nothing_behind()
    {
        mRam.SetModel(RAM, new(5, 0, 0));
        Move.UpdateToObstruct(new(0, 1, 0), new(2, 2, 2));
        ComponentOwner other = ComponentOwner.CreateOwner(Scene, 2);
        other.SetModel(RAM, default);
        Assert.False(other.Move.CanReach(new(5, 0, 0)));
        Assert.False(Move.UpdateNextPosition(new(1, 0, 0)));
        Move.MoveToPoint(new(-5, 0, 3), 1);
        Step();
        Assert.Equal((new Vector3(-5, 0, 3), "there"), (Place, Assert.Single(mRam.Events)));

        SceneObject model = mRam.Model.modelObject!;
        mRam.DestroyComponents();
        Assert.Null(model.GetComponent<NavAgent>());
        Assert.True(other.Move.CanReach(new(-5, 0, 3)));
    }

    [Fact]
    public void A_steady_walk_allocates_nothing()
    {
        mRam.SetModel(RAM, default);
        mRam.Track.GoPath("[[1, true], [0.001, 0, 0, 0, 0]]", null);
        PetSM machine = CreateComponent(new PetSM(), new KxListener());
        machine.AddData(DataDefine.Root, null);
        machine.SetCurState(State.RUN);
        machine.SetParamValue(ParamConst.B_MOVE, true);
        Move.MoveToDir(Vector3.UnitX, 0.01f, default);
        // The stage's managers are still busy with their own start.
        Until(() => AllocatedIn(100) == 0, "frames without allocations");
        Assert.Equal(State.RUN, machine.GetCurState());
        Assert.True(Place.X > 0.03f);

        long AllocatedIn(int frames)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < frames; i++)
            {
                machine.SetParamValue(ParamConst.N_HP, 5L);
                machine.Loop();
                Step();
            }
            return GC.GetAllocatedBytesForCurrentThread() - before;
        }
    }
}
