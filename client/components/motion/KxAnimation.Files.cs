using Engine;

namespace Kestrun.Com;

/// <content>The files with the motions. Each is a template with an animation player that has the clips.</content>
public sealed partial class KxAnimation
{
    private const string NO_PATH = "KxAnimation motion path is null !!   please check the config !!";

    /// <summary>The files with the mount's motions. Each new model of the entity gets these clips.</summary>
    private readonly List<string> mMixMotionPaths = [];
    /// <summary>The file with the entity's own motions. It may not be loaded yet.</summary>
    private string? mMotionPath;
    /// <summary>
    /// The file whose clips the model has now. Null if they must be added, for example because the model is a new one.
    /// </summary>
    private string? mCurLoadMotionPath;
    /// <summary>The extra file of the current motion, or null.</summary>
    private string? mExtraMotionPath;

    public void UpdateMotionData(string? path, bool clearOld)
    {
        if (!string.IsNullOrEmpty(path))
        {
            mMotionPath = path;
            if (mAnimation == null)
                return;
            if (path != mCurLoadMotionPath)
            {
                if (clearOld)
                    ClearAnimation();
                bool isLoaded = AddClips(path);
                mCurLoadMotionPath = isLoaded ? path : null;
                AddExtraClips();
            }
            StartPendingMotions();
        }
        // This event is also sent if the file isn't loaded yet or can't be loaded. Otherwise the entity would stay
        // invisible.
        SendEvent(ComEvent.MOTION_LOAD_COMPELTE, 1);
    }

    public void AddMixMotionFile(string? path)
    {
        if (string.IsNullOrEmpty(path))
        {
            LogHelper.Warning(NO_PATH);
            return;
        }
        if (!mMixMotionPaths.Contains(path))
            mMixMotionPaths.Add(path);
        if (mAnimation == null)
            return;
        bool isLoaded = AddClips(path);
        if (isLoaded)
            StartPendingMotions();
    }

    public void ClearMixMotionFile() => mMixMotionPaths.Clear();

    /// <summary>Plays a motion from an extra file. No event reports that this interrupts the previous motion.</summary>
    public void PlayExtraMotion(string? path, string? motionName, bool isCrossFade, int loopCount)
    {
        if (string.IsNullOrEmpty(path))
        {
            LogHelper.Warning(NO_PATH);
            return;
        }
        if (string.IsNullOrEmpty(motionName))
            return;
        mMotionName = motionName;
        mExtraMotionPath = path;
        if (mAnimation == null)
            return;
        bool isLoaded = mAnimation[motionName] is not null;
        if (!isLoaded)
            isLoaded = AddClips(path);
        if (isLoaded)
            Play(isCrossFade, loopCount);
    }

    public void ClearAnimation()
    {
        mCurLoadMotionPath = null;
        StopMotions();
        if (mAnimation == null)
            return;
        foreach (string name in mAnimation.Select(static motion => motion.Name).ToArray())
            mAnimation.RemoveClip(name);
    }

    protected override void OnUpdateComponent()
    {
        mAnimation = CommonHelper.AddComponent<AnimationPlayer>(mOriginObject!);
        mAnimation.Enabled = true;
        mCurLoadMotionPath = null;
        UpdateCulling();
        // Play the motions of the other files now, because the entity's own file may be missing or not loaded yet.
        AddExtraClips();
        StartPendingMotions();
        UpdateMotionData(mMotionPath, clearOld: true);
    }

    protected override void DetachFromModel()
    {
        StopMotions();
        if (mAnimation != null)
            mAnimation.Culling = AnimationCulling.WhenVisible;
        mAnimation = null;
    }

    /// <summary>Called when a file has been loaded. Another component may have requested it.</summary>
    /// <returns>True if the file belongs to this component.</returns>
    private bool LoadComplete(string path)
    {
        if (path == mMotionPath)
        {
            bool hasClips = path == mCurLoadMotionPath;
            if (!hasClips)
                UpdateMotionData(path, clearOld: false);
        }
        else if (mMixMotionPaths.Contains(path))
            AddMixMotionFile(path);
        else if (path == mExtraMotionPath)
            PlayExtraMotion(path, mMotionName, isCrossFade: false, loopCount: 1);
        else
            return false;
        return true;
    }

    /// <summary>Adds the clips in a file to the model.</summary>
    /// <returns>False if the file isn't loaded yet. <see cref="LoadComplete"/> is called as soon as it is.</returns>
    private bool AddClips(string path)
    {
        Template? file = LoadGo(path);
        if (file == null)
            return false;
        AnimationPlayer? source = file.Root.GetComponent<AnimationPlayer>();
        // A file without motions counts as loaded, too.
        if (source == null)
            return true;
        foreach (AnimationState motion in source)
            mAnimation!.AddClip(motion.Clip, motion.Clip.Name);
        return true;
    }

    /// <summary>Adds the clips that aren't in the model's own file.</summary>
    private void AddExtraClips()
    {
        foreach (string path in mMixMotionPaths)
            AddClips(path);
        if (mExtraMotionPath is not null)
            AddClips(mExtraMotionPath);
    }

    /// <summary>Starts the requested motions whose clips were missing until now or have been replaced.</summary>
    private void StartPendingMotions()
    {
        // The "mix motion" moves the mount, while the entity's own motion moves the rider.
        bool isMountMotionPending = mMixMotionName is not null && mAnimation![mMixMotionName] != mCurMixMotion;
        if (isMountMotionPending)
            AppendMixMotion(mMixMotionName);

        bool isOwnMotionPending = mMotionName is not null && (mCurrMotion is null || mAnimation![mMotionName] != mCurrMotion);
        if (isOwnMotionPending)
            Play(isCrossFade: false, loopCount: 1);
    }

    /// <summary>Stops all motions.</summary>
    private void StopMotions()
    {
        ClearMixMotion();
        if (mAnimation != null)
            mAnimation.StopClips();
        mCurrMotion = null;
        mLength = 0;
    }
}
