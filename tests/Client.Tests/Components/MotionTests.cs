using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Tests.Components;

public sealed class MotionTests : StageTest
{
    private const int DANCER = 1;
    private const int ARCHER = 2;
    private const int PONY = 51;
    private const float STEP = 0.125f;

    private readonly ComponentOwner mDancer;

    public MotionTests()
    {
        OpenBundles("resources_prefab_role*");
        mDancer = ComponentOwner.CreateOwner(Scene, 1, new PlayerModel());
        mDancer.SetModel(DANCER, default);
        mDancer.Events.Clear();
    }

    /// <summary>The motion takes 0.6 s, and what should happen later happens at its end.</summary>
    [Fact]
    public void Key_frames_happen_once_in_a_round_and_again_in_the_next()
    {
        mDancer.PlayMotion("run", (KeyFrameType.EFFECT, 0), (KeyFrameType.HIT_BOX, 9), (KeyFrameType.AUDIO, 0.25f));
        Step(5, STEP);
        Assert.Equal(["key EFFECT 0", "key AUDIO 2", "key HIT_BOX 1"], mDancer.Events);
        Step(1, STEP);
        Assert.Equal("run over", mDancer.Events[^1]);
        mDancer.Events.Clear();
        // What the first round was longer than the motion is taken from this one, so that steps stay in time.
        Step(1, STEP);
        Assert.Equal(["key EFFECT 0", "key AUDIO 2"], mDancer.Events);
    }

    /// <summary>A second box that looks around first would clear what the first one found.</summary>
    [Fact]
    public void In_one_long_frame_they_happen_by_their_times()
    {
        mDancer.PlayMotion("run", (KeyFrameType.CHECK_BOX, 0.1f), (KeyFrameType.CHECK_BOX, 0.12f), (KeyFrameType.HIT_BOX, 0.11f),
            (KeyFrameType.HIT_BOX, 0.12f));
        Step(1, STEP);
        Assert.Equal(["key CHECK_BOX 0", "key HIT_BOX 2", "key CHECK_BOX 1", "key HIT_BOX 3"], mDancer.Events);
    }

    /// <summary>Rows needn't say how often it is to play.</summary>
    [Fact]
    public void A_motion_that_plays_no_times_plays_once()
    {
        mDancer.Animation.PlayMotion("run", true, 0);
        mDancer.Animation.AddKeyFrame(KeyFrameType.AUDIO, 0, 0);
        Step(9, STEP);
        Assert.Equal(["key AUDIO 0", "run over", "key AUDIO 0"], mDancer.Events);
    }

    /// <summary>A blow would hit again and again otherwise.</summary>
    [Theory]
    [InlineData("hit")]
    [InlineData("die")]
    public void A_motion_whose_last_pose_is_held_tells_of_its_end_but_not_of_its_key_frames_again(string motion)
    {
        mDancer.PlayMotion(motion, (KeyFrameType.HIT_BOX, 0));
        Step(40, STEP);
        Assert.Single(mDancer.Events, "key HIT_BOX 0");
        Assert.InRange(mDancer.Events.Count(text => text == $"{motion} over"), 2, 40);
    }

    [Fact]
    public void A_key_frame_that_begins_another_motion_leaves_nothing_of_the_old_one()
    {
        mDancer.PlayMotion("run");
        Step(5, STEP);
        mDancer.Animation.AddKeyFrame(KeyFrameType.NEXT_PART, 0, -1);
        mDancer.Animation.AddKeyFrame(KeyFrameType.EFFECT, 0, 5);
        mDancer.Listener.AddEvent(ComEvent.MOTION_KEY_EVENT, (long type, int _) =>
        {
            if (type == (long)KeyFrameType.NEXT_PART)
                mDancer.PlayMotion("attack2", (KeyFrameType.CHECK_BOX, STEP));
        });
        // In this frame the run would be over.
        Step(1, STEP);
        Assert.Equal(["key NEXT_PART -1", "run broken off"], mDancer.Events);
        Step(1, STEP);
        Assert.Equal("key CHECK_BOX 0", mDancer.Events[^1]);
        Assert.Equal(STEP * 2 / mDancer.Animation.length, mDancer.Animation.progress, 4);
    }

    [Fact]
    public void Only_another_motion_breaks_one_off_that_is_not_over()
    {
        mDancer.Animation.PlayMotion("run", true, 1);
        Step(2, STEP);
        mDancer.Animation.PlayMotion("run", true, 1);
        Assert.Empty(mDancer.Events);
        mDancer.Animation.PlayMotion("hit", true, 1);
        Assert.Equal(["run broken off"], mDancer.Events);
        // Who hears of an end may go on at once.
        mDancer.Listener.AddEvent(ComEvent.MOTION_PLAY_END_EVENT, (string _) =>
        {
            mDancer.Animation.PlayMotion("stand", true, 1);
            return true;
        });
        Step(6, STEP);
        Assert.Equal(["run broken off", "hit over"], mDancer.Events);
    }

    /// <summary>The state that waits for its end would last for ever.</summary>
    [Fact]
    public void A_motion_that_the_model_does_not_have_takes_a_second()
    {
        mDancer.PlayMotion("sneeze");
        Step(8, STEP);
        Assert.Empty(mDancer.Events);
        Step(1, STEP);
        Assert.Equal(["sneeze over"], mDancer.Events);
    }

    [Fact]
    public void Rider_and_mount_have_a_motion_each()
    {
        mDancer.Listener.AddEvent(ComEvent.LOAD_RIDE_COMPLETE, (long _) =>
        {
            mDancer.Animation.AppendMixMotion("mount_run");
            mDancer.PlayMotion("ride_run");
        });
        mDancer.Ride(PONY, "dancer_pony.glb");
        Until(() => mDancer.Animation.motionName == "ride_run", "the pony");
        Assert.Equal((true, true), (Moves("Bip001 Spine"), Moves("Bip002 L Thigh")));

        // The next model gets the mount's motions as well.
        mDancer.Animation.PlayMotion("stand", false, 1);
        mDancer.SetModel(ARCHER, default);
        Until(() => mDancer.Animation.motionName == "ride_run", "the pony again");
        Assert.Equal((true, true), (Moves("Bip001 Spine"), Moves("Bip002 L Thigh")));

        mDancer.Animation.StopMixMotion();
        Step(10);
        Assert.Equal((true, false), (Moves("Bip001 Spine"), Moves("Bip002 L Thigh")));
    }

    [Fact]
    public void A_model_goes_to_the_pool_as_it_came()
    {
        AnimationPlayer player = mDancer.Animation.animation!;
        mDancer.PlayMotion("die");
        Step(5);
        SceneObject model = mDancer.Model.modelObject!;
        mDancer.DestroyComponents();
        Assert.False(player.IsPlaying);

        ComponentOwner next = ComponentOwner.CreateOwner(Scene, 2, new PlayerModel());
        next.SetModel(DANCER, default);
        Assert.Equal(model, next.Model.modelObject);
        next.PlayMotion("run", (KeyFrameType.AUDIO, 0));
        Step(1);
        Assert.Equal(["key AUDIO 0"], next.Events);
        Assert.True(player["run"]!.Enabled);
    }

    /// <summary>Of a crowd only some are shown, and the others may cost next to nothing.</summary>
    [Fact]
    public void Who_hides_does_not_move_his_bones_wherever_he_goes()
    {
        mDancer.PlayMotion("run");
        mDancer.Model.SetVisible(false);
        mDancer.Animation.inHide = true;
        mDancer.Animation.inView = false;
        Step();
        Assert.False(Moves("Bip001 L Thigh"));

        mDancer.Animation.inHide = false;
        Assert.True(Moves("Bip001 L Thigh"));
    }

    [Fact]
    public void A_moment_of_a_motion_can_be_held()
    {
        Transform head = mDancer.Model.GetBone(EffectLocType.Head)!;
        float standing = head.Position.Y;
        mDancer.Animation.SampleAnimation("die", 1.6f);
        Step(3);
        Assert.InRange(head.Position.Y, 0, standing / 2);
        Assert.Empty(mDancer.Events);
    }

    private bool Moves(string bone)
    {
        Transform node = CommonHelper.FindChild(mDancer.Model.transform, bone)!;
        var before = node.LocalRotation;
        Step(2);
        return Angles.GetAngle(before, node.LocalRotation) > 0.1f;
    }
}
