using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Tests.Components;

/// <summary>The motions of a character, and their key frames.</summary>
public sealed class MotionTests : StageTest
{
    private const int DANCER = 1;
    private const int ARCHER = 2;
    private const int PONY = 51;
    /// <summary>
    /// The duration of a frame in seconds. The motion "run" takes 0.6 seconds, so it ends in the fifth frame. Its end is
    /// reported in the sixth one, because the animation player is updated after the components.
    /// </summary>
    private const float FRAME = 0.125f;

    private const string RIDER_BONE = "Bip001 Spine";
    private const string MOUNT_BONE = "Bip002 L Thigh";

    private readonly ComponentOwner mDancer;

    public MotionTests()
    {
        OpenBundles("resources_prefab_role*");
        mDancer = ComponentOwner.CreateOwner(Scene, 1, new PlayerModel());
        mDancer.SetModel(DANCER, default);
        mDancer.Events.Clear();
    }

    [Fact]
    public void Key_frames_are_raised_once_in_each_loop()
    {
        // The motion takes 0.6 seconds. It has an effect at its start, a sound after 0.25 seconds, and a hit whose time is
        // later than the end. The number in an event is the index of the key frame in this list.
        const float SOUND_TIME = 0.25f, TOO_LATE = 9;
        mDancer.PlayMotion("run", (KeyFrameType.EFFECT, 0), (KeyFrameType.AUDIO, SOUND_TIME), (KeyFrameType.HIT_BOX, TOO_LATE));

        // 5 frames take 0.625 seconds, so the first loop is over. At its end, the late hit is raised, too.
        Step(5, FRAME);
        Assert.Equal(["key EFFECT 0", "key AUDIO 1", "key HIT_BOX 2"], mDancer.Events);

        // The end is reported one frame later, after 0.75 seconds. By then, the second loop has already taken 0.15 seconds.
        Step(1, FRAME);
        Assert.Equal("run ended", mDancer.Events[^1]);

        // With this frame, it has taken 0.275 seconds, so its sound is due.
        mDancer.Events.Clear();
        Step(1, FRAME);
        Assert.Equal(["key EFFECT 0", "key AUDIO 1"], mDancer.Events);
    }

    /// <summary>
    /// A CHECK_BOX searches the targets for the next HIT_BOX. If the second search came before the first hit, that hit
    /// would lose its targets.
    /// </summary>
    [Fact]
    public void Several_key_frames_in_one_frame_are_raised_in_the_order_of_their_times()
    {
        mDancer.PlayMotion("run", (KeyFrameType.CHECK_BOX, 0.1f), (KeyFrameType.CHECK_BOX, 0.12f),
            (KeyFrameType.HIT_BOX, 0.11f), (KeyFrameType.HIT_BOX, 0.12f));

        Step(1, FRAME);

        Assert.Equal(["key CHECK_BOX 0", "key HIT_BOX 2", "key CHECK_BOX 1", "key HIT_BOX 3"], mDancer.Events);
    }

    /// <summary>In the tables, the number of loops can be missing.</summary>
    [Fact]
    public void A_motion_with_0_loops_ends_after_one_loop()
    {
        mDancer.Animation.PlayMotion("run", isCrossFade: true, loopCount: 0);
        mDancer.Animation.AddKeyFrame(KeyFrameType.AUDIO, time: 0, index: 0);

        // The motion takes almost 5 frames. Its end is reported in the sixth one. Then it starts again, because it is a looping clip.
        Step(9, FRAME);

        Assert.Equal(["key AUDIO 0", "run ended", "key AUDIO 0"], mDancer.Events);
    }

    /// <summary>If the key frames were raised again, an attack would hit again and again.</summary>
    [Theory]
    [InlineData("hit")]
    [InlineData("die")]
    public void A_motion_that_keeps_its_last_pose_reports_its_end_again_and_again_but_not_its_key_frames(string motion)
    {
        const int FRAMES = 40;
        mDancer.PlayMotion(motion, (KeyFrameType.HIT_BOX, 0));

        Step(FRAMES, FRAME);

        Assert.Single(mDancer.Events, "key HIT_BOX 0");
        Assert.InRange(mDancer.Events.Count(text => text == $"{motion} ended"), 2, FRAMES);
    }

    [Fact]
    public void A_key_frame_that_starts_another_motion_skips_the_rest_of_the_old_one()
    {
        mDancer.PlayMotion("run");
        Step(5, FRAME);
        mDancer.Animation.AddKeyFrame(KeyFrameType.NEXT_PART, time: 0, index: 0);
        mDancer.Animation.AddKeyFrame(KeyFrameType.EFFECT, time: 0, index: 1);
        mDancer.Listener.AddEvent(ComEvent.MOTION_KEY_EVENT, (long type, int _) =>
        {
            if (type == (long)KeyFrameType.NEXT_PART)
                mDancer.PlayMotion("attack2", (KeyFrameType.CHECK_BOX, FRAME));
        });

        // Without the key frame, the run would end in this frame.
        Step(1, FRAME);
        Assert.Equal(["key NEXT_PART 0", "run interrupted"], mDancer.Events);

        Step(1, FRAME);
        Assert.Equal("key CHECK_BOX 0", mDancer.Events[^1]);
        // The new motion has played for two frames: this one, and the one in which it started.
        Assert.Equal(2 * FRAME / mDancer.Animation.length, mDancer.Animation.progress, 4);
    }

    [Fact]
    public void Only_a_different_motion_interrupts_a_motion()
    {
        PlayMotion("run");
        Step(2, FRAME);
        PlayMotion("run");
        Assert.Empty(mDancer.Events);

        PlayMotion("hit");
        Assert.Equal(["run interrupted"], mDancer.Events);

        // The hit ends in the next frames, and "stand" follows. A motion that has ended isn't interrupted by the next one.
        mDancer.Listener.AddEvent(ComEvent.MOTION_PLAY_END_EVENT, (string _) =>
        {
            PlayMotion("stand");
            return true;
        });
        Step(6, FRAME);
        Assert.Equal(["run interrupted", "hit ended"], mDancer.Events);

        void PlayMotion(string motion) => mDancer.Animation.PlayMotion(motion, isCrossFade: true, loopCount: 1);
    }

    /// <summary>Some states of an entity wait for the end of their motion. Without an end, they would last for ever.</summary>
    [Fact]
    public void A_motion_that_the_model_does_not_have_ends_after_a_second()
    {
        // A second has 8 frames. The end is reported in the next one.
        mDancer.PlayMotion("sneeze");
        Step(8, FRAME);
        Assert.Empty(mDancer.Events);

        Step(1, FRAME);
        Assert.Equal(["sneeze ended"], mDancer.Events);
    }

    [Fact]
    public void A_rider_and_its_mount_play_different_motions_at_the_same_time()
    {
        mDancer.Listener.AddEvent(ComEvent.LOAD_RIDE_COMPLETE, (long _) =>
        {
            mDancer.Animation.AppendMixMotion("mount_run");
            mDancer.PlayMotion("ride_run");
        });
        mDancer.Ride(PONY, "dancer_pony.glb");
        Until(() => mDancer.Animation.motionName == "ride_run", "the pony");
        Assert.True(IsBoneMoving(RIDER_BONE));
        Assert.True(IsBoneMoving(MOUNT_BONE));

        // The next model of the rider gets the mount's motions, too.
        mDancer.Animation.PlayMotion("stand", isCrossFade: false, loopCount: 1);
        mDancer.SetModel(ARCHER, default);
        Until(() => mDancer.Animation.motionName == "ride_run", "the pony again");
        Assert.True(IsBoneMoving(RIDER_BONE));
        Assert.True(IsBoneMoving(MOUNT_BONE));

        mDancer.Animation.StopMixMotion();
        Step(10);
        Assert.True(IsBoneMoving(RIDER_BONE));
        Assert.False(IsBoneMoving(MOUNT_BONE));
    }

    [Fact]
    public void A_model_stops_its_motion_in_the_pool_and_plays_the_motion_of_its_next_owner()
    {
        AnimationPlayer player = mDancer.Animation.animation!;
        SceneObject model = mDancer.Model.modelObject!;
        mDancer.PlayMotion("die");
        Step(5);

        // This puts the model back into the pool.
        mDancer.DestroyComponents();
        Assert.False(player.IsPlaying);

        // The next owner gets the same model. Its motion starts from the beginning, with the key frame at 0 seconds.
        ComponentOwner next = ComponentOwner.CreateOwner(Scene, 2, new PlayerModel());
        next.SetModel(DANCER, default);
        Assert.Equal(model, next.Model.modelObject);
        next.PlayMotion("run", (KeyFrameType.AUDIO, 0));
        Step(1);
        Assert.Equal(["key AUDIO 0"], next.Events);
        Assert.True(player["run"]!.Enabled);
    }

    /// <summary>Only some entities of a crowd are shown. The others should take hardly any time.</summary>
    [Fact]
    public void The_bones_of_a_hidden_entity_do_not_move()
    {
        const string BONE = "Bip001 L Thigh";
        mDancer.PlayMotion("run");
        // "inHide" says that the entity is hidden. The entity also makes its model invisible then.
        mDancer.Animation.inHide = true;
        mDancer.Model.SetVisible(false);
        Step();
        Assert.False(IsBoneMoving(BONE));

        // The entity is no longer hidden. Its bones move at once, even before it makes its model visible again.
        mDancer.Animation.inHide = false;
        Assert.True(IsBoneMoving(BONE));
    }

    [Fact]
    public void A_single_pose_of_a_motion_can_be_shown()
    {
        Transform head = mDancer.Model.GetBone(EffectLocType.Head)!;
        float standingHeight = head.Position.Y;

        // At this time, the dancer is lying on the ground.
        mDancer.Animation.SampleAnimation("die", time: 1.6f);
        Step(3);

        Assert.InRange(head.Position.Y, 0, standingHeight / 2);
        Assert.Empty(mDancer.Events);
    }

    /// <summary>Runs two frames, and returns whether a bone has turned in them.</summary>
    private bool IsBoneMoving(string bone)
    {
        Transform node = CommonHelper.FindChild(mDancer.Model.transform, bone)!;
        Quaternion before = node.LocalRotation;
        Step(2);
        return Angles.GetAngle(before, node.LocalRotation) > 0.1f;
    }
}
