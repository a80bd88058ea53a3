using Engine;

namespace Kestrun.Com;

/// <summary>
/// Plays the motions of an entity: one of its own, and one of its mount at the same time. If the model or the file
/// isn't loaded yet, the motion starts as soon as it is.
/// </summary>
public sealed partial class KxAnimation() : ModelObjectComponent(COM_ANIMATION), IAnimation
{
    /// <summary>The root of the mount's skeleton in the rider's model.</summary>
    public const string MOUNT_BONE = "Bip002";

    private const int MIX_MOTION_LAYER = 1;
    private const int NORMOAL_MOTION_LAYER = 2;
    private const float FADE_TIME = 0.3f;

    /// <summary>A motion without a clip is over after this many seconds. Otherwise its state would never end.</summary>
    private const float MISSING_MOTION_TIME = 1;
    private const float NO_DURATION = -1;

    private AnimationPlayer? mAnimation;
    private string? mMotionName;
    private AnimationState? mCurrMotion;
    private string? mMixMotionName;
    private AnimationState? mCurMixMotion;
    private bool mAlwaysActive;
    private float mLength;
    /// <summary>The duration of a motion without a clip in seconds, or <see cref="NO_DURATION"/>.</summary>
    private float mDurationTime = NO_DURATION;

    public float progress => mCurrMotion?.NormalizedTime ?? 0;
    public string? motionName => mMotionName;
    public AnimationPlayer? animation => mAnimation.OrNull();
    public float length => mLength;
    public bool alwaysActive { set => mAlwaysActive = value; }

    /// <summary>Plays a motion. If this interrupts a different one, an event is raised.</summary>
    public void PlayMotion(string? motionName, bool isCrossFade, int loopCount)
    {
        if (string.IsNullOrEmpty(motionName))
            return;
        string? previous = mMotionName;
        if (previous is not null && previous != motionName && !CheckPlayEnd())
            SendEvent(ComEvent.MOTION_BREAK_EVENT, previous);
        mMotionName = motionName;
        mExtraMotionPath = null;
        Play(isCrossFade, loopCount);
    }

    public void SampleAnimation(string motionName, float time)
    {
        if (mAnimation == null)
            mMotionName = motionName;
        else
            mAnimation[motionName]?.Clip.Sample(mOriginObject!, time);
    }

    /// <summary>Returns whether the model has this motion. True if there is no model yet.</summary>
    public bool IsHaveMotion(string? motionName)
    {
        // Without a model, assume that it will have the motion. The entity checks this again when the model has loaded.
        if (mAnimation == null)
            return true;
        return !string.IsNullOrEmpty(motionName) && mAnimation[motionName] is not null;
    }

    public void SetDuration(float seconds) => mDurationTime = seconds;

    public void AppendMixMotion(string? motionName)
    {
        mMixMotionName = motionName;
        if (mAnimation == null || motionName is null)
            return;
        AnimationState? motion = mAnimation[motionName];
        if (motion is null)
            return;
        ClearMixMotion();
        mCurMixMotion = motion;
        // This motion only moves the bones of the mount.
        Transform? mount = CommonHelper.FindChild(mTransform, MOUNT_BONE);
        if (mount != null)
            motion.AddMixing(mount);
        StartClip(motion, MIX_MOTION_LAYER, isCrossFade: true);
    }

    public void StopMixMotion()
    {
        if (mAnimation == null)
            return;
        ClearMixMotion();
        if (mMixMotionName is not null)
            mAnimation.StopClip(mMixMotionName);
        mMixMotionName = null;
    }

    public override void Loop()
    {
        // The animation player is updated after all components, so this is its state in the previous frame.
        bool hasEnded = CheckPlayEnd();
        bool isLooping = mCurrMotion is { Wrap: WrapMode.Loop };
        int motionVersion = mMotionVersion;
        mProccess += Time.Delta;
        RaiseKeyFrames(motionVersion, isLoopOver: hasEnded && isLooping);
        // A key frame may have started another motion.
        if (!hasEnded || mMotionVersion != motionVersion)
            return;
        SendEvent(ComEvent.MOTION_PLAY_END_EVENT, mMotionName ?? "");
        // A handler of this event may have started another motion, too.
        if (mMotionVersion != motionVersion)
            return;
        // The remaining time belongs to the next loop. Without it, the motion and its sounds would drift apart.
        mProccess = isLooping && mLength > 0 ? mProccess % mLength : 0;
    }

    protected override void OnInViewChange() => UpdateCulling();
    protected override void OnInHideChange() => UpdateCulling();

    protected override void Init() => AddEvent(ComEvent.LOAD_COMPLETE, LoadComplete);

    protected override void UnInit()
    {
        RemoveEvent(ComEvent.LOAD_COMPLETE, LoadComplete);
        ClearKeyData();
        mMixMotionPaths.Clear();
        mExtraMotionPath = mMotionPath = mMotionName = mMixMotionName = null;
        mDurationTime = NO_DURATION;
    }

    private void Play(bool isCrossFade, int loopCount)
    {
        if (mAnimation == null || mMotionName is null)
            return;
        AnimationState? motion = mAnimation[mMotionName];
        if (motion is null)
        {
            // The missing motion ends after this time, so that the state of the entity can end.
            mDurationTime = MISSING_MOTION_TIME;
            return;
        }
        mDurationTime = NO_DURATION;
        mCurrMotion = motion;
        // If the table has no number of loops, the motion plays once. With a length of 0 it would end in each frame.
        mLength = motion.Length * Math.Max(1, loopCount);
        ResetTime();
        StartClip(motion, NORMOAL_MOTION_LAYER, isCrossFade);
    }

    /// <summary>Starts a motion at its beginning, even if it is already playing.</summary>
    private void StartClip(AnimationState motion, int layer, bool isCrossFade)
    {
        mAnimation!.StopClip(motion.Name);
        motion.Layer = layer;
        if (isCrossFade)
            mAnimation.CrossFade(motion.Name, FADE_TIME);
        else
            mAnimation.PlayClip(motion.Name);
    }

    private void ClearMixMotion()
    {
        mCurMixMotion?.ClearMixing();
        mCurMixMotion = null;
    }

    /// <summary>
    /// Returns whether the motion has ended. The time of a clip that plays once returns to 0 at the end. The time of a
    /// clip that keeps its last pose continues to rise. A clip that loops ends after all requested loops.
    /// </summary>
    private bool CheckPlayEnd() => mCurrMotion switch
    {
        // Nothing plays, because the model doesn't have the motion. The motion still ends after its duration.
        null => mDurationTime > 0 && mProccess >= mDurationTime,
        // The time of such a clip returns to 0 at its end.
        { Wrap: WrapMode.Once } => mProccess > 0 && mCurrMotion.NormalizedTime == 0,
        { Wrap: WrapMode.ClampForever } => mCurrMotion.NormalizedTime > 1,
        _ => mProccess >= mLength,
    };

    /// <summary>
    /// Sets whether the bones move while the model is invisible. The time of the motion goes on in any case.
    /// </summary>
    private void UpdateCulling()
    {
        if (mAnimation == null)
            return;
        bool isShown = inView && !inHide;
        mAnimation.Culling = isShown || mAlwaysActive ? AnimationCulling.Always : AnimationCulling.WhenVisible;
    }
}
