using Engine;

namespace Kestrun.Com;

/// <summary>
/// Plays an entity's motions: one at a time, and below it that of a mount. What is asked for before there is a model, or
/// before its file is there, plays as soon as it can.
/// </summary>
public sealed partial class KxAnimation() : BodyComponent(COM_ANIMATION), IAnimation
{
    /// <summary>The mount's skeleton in its rider's model.</summary>
    public const string MOUNT_BONE = "Bip002";

    private const int MIX_MOTION_LAYER = 1;
    private const int NORMOAL_MOTION_LAYER = 2;
    private const float FADE_TIME = 0.3f;

    /// <summary>A motion without clip is over after so many seconds, or its state would never end.</summary>
    private const float MISSING_MOTION_TIME = 1;
    private const float NO_DURATION = -1;

    private AnimationPlayer? mAnimation;
    private string? mMotionName;
    private AnimationState? mCurrMotion;
    private string? mMixMotionName;
    private AnimationState? mCurMixMotion;
    private bool mAlwaysActive;
    private float mLength;
    private float mDurationTime = NO_DURATION;

    public float progress => mCurrMotion?.NormalizedTime ?? 0;
    public string? motionName => mMotionName;
    public AnimationPlayer? animation => mAnimation.OrNull();
    public float length => mLength;
    public bool alwaysActive { set => mAlwaysActive = value; }

    /// <summary>A motion that isn't over is broken off, and the owner hears of it, unless it begins anew.</summary>
    public void PlayMotion(string? motionName, bool isCrossFade, int loopCount)
    {
        if (string.IsNullOrEmpty(motionName))
            return;
        if (mMotionName is { } last && last != motionName && !CheckPlayEnd())
            SendEvent(ComEvent.MOTION_BREAK_EVENT, last);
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

    /// <summary>Without a model there is hope for every motion.</summary>
    public bool IsHaveMotion(string? motionName) =>
        mAnimation == null || (!string.IsNullOrEmpty(motionName) && mAnimation[motionName] is not null);

    public void SetDuration(float seconds) => mDurationTime = seconds;

    public void AppendMixMotion(string? motionName)
    {
        mMixMotionName = motionName;
        if (mAnimation == null || motionName is null || mAnimation[motionName] is not { } motion)
            return;
        FreeMixMotion();
        mCurMixMotion = motion;
        Transform? mount = CommonHelper.FindChild(mTransform, MOUNT_BONE);
        if (mount != null)
            motion.AddMixing(mount);
        Start(motion, MIX_MOTION_LAYER, isCrossFade: true);
    }

    public void StopMixMotion()
    {
        if (mAnimation == null)
            return;
        FreeMixMotion();
        if (mMixMotionName is { } name)
            mAnimation.StopClip(name);
        mMixMotionName = null;
    }

    public override void Loop()
    {
        // The player moves on after all components: what it shows now belongs to the last frame.
        bool hasEnded = CheckPlayEnd();
        bool isLooping = mCurrMotion is { Wrap: WrapMode.Loop };
        int run = mRun;
        mProccess += Time.Delta;
        PassKeys(run, isAgain: hasEnded && isLooping);
        if (!hasEnded || mRun != run)
            return;
        SendEvent(ComEvent.MOTION_PLAY_END_EVENT, mMotionName ?? "");
        // What is left belongs to the next round, or steps and their sounds would drift apart.
        if (mRun == run)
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
        if (mAnimation[mMotionName] is not { } motion)
        {
            mDurationTime = MISSING_MOTION_TIME;
            return;
        }
        mDurationTime = NO_DURATION;
        mCurrMotion = motion;
        // An action that doesn't say how often plays once: without a length it would end in every frame.
        mLength = motion.Length * Math.Max(1, loopCount);
        Restart();
        Start(motion, NORMOAL_MOTION_LAYER, isCrossFade);
    }

    /// <summary>From its beginning, also when it plays already.</summary>
    private void Start(AnimationState motion, int layer, bool isCrossFade)
    {
        mAnimation!.StopClip(motion.Name);
        motion.Layer = layer;
        if (isCrossFade)
            mAnimation.CrossFade(motion.Name, FADE_TIME);
        else
            mAnimation.PlayClip(motion.Name);
    }

    private void FreeMixMotion()
    {
        mCurMixMotion?.ClearMixing();
        mCurMixMotion = null;
    }

    /// <summary>A clip that ran once stands at 0 again, one that holds its last pose counts on.</summary>
    private bool CheckPlayEnd() => mCurrMotion switch
    {
        null => mDurationTime > 0 && mProccess >= mDurationTime,
        { Wrap: WrapMode.Once } => mProccess > 0 && mCurrMotion.NormalizedTime == 0,
        { Wrap: WrapMode.ClampForever } => mCurrMotion.NormalizedTime > 1,
        _ => mProccess >= mLength,
    };

    /// <summary>Who isn't seen moves on in time, but not his bones.</summary>
    private void UpdateCulling()
    {
        if (mAnimation != null)
            mAnimation.Culling = inView && !inHide || mAlwaysActive ? AnimationCulling.Always : AnimationCulling.WhenVisible;
    }
}
