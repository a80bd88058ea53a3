using Engine;

namespace Kestrun.Com;

/// <content>The files out of which the motions come. Each is a template whose player has the clips.</content>
public sealed partial class KxAnimation
{
    private const string NO_PATH = "KxAnimation motion path is null !!   please check the config !!";

    /// <summary>Those of a mount, which every model of the entity gets.</summary>
    private readonly List<string> mMixMotionPaths = [];
    private string? mMotionPath;
    /// <summary>The one that the player has, which may have waited in the pool with others.</summary>
    private string? mCurLoadMotionPath;
    /// <summary>Where the motion that plays comes from, if that is a file of its own.</summary>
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
                mCurLoadMotionPath = AddClips(path) ? path : null;
                AddOtherClips();
            }
            PlayWhatWaits();
        }
        // Also for a file that isn't there yet, or never will be: nobody stays invisible for it.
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
        if (mAnimation != null && AddClips(path))
            PlayWhatWaits();
    }

    public void ClearMixMotionFile() => mMixMotionPaths.Clear();

    /// <summary>Nobody hears that the last motion is broken off.</summary>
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
        if (mAnimation != null && (mAnimation[motionName] is not null || AddClips(path)))
            Play(isCrossFade, loopCount);
    }

    public void ClearAnimation()
    {
        mCurLoadMotionPath = null;
        Rest();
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
        AddOtherClips();
        PlayWhatWaits();
        UpdateMotionData(mMotionPath, true);
    }

    protected override void OnLeaveBody()
    {
        Rest();
        if (mAnimation != null)
            mAnimation.Culling = AnimationCulling.WhenVisible;
        mAnimation = null;
    }

    /// <summary>A file that was asked for is there, perhaps for somebody else's sake.</summary>
    private bool LoadComplete(string path)
    {
        if (path == mMotionPath)
        {
            if (path != mCurLoadMotionPath)
                UpdateMotionData(path, false);
        }
        else if (mMixMotionPaths.Contains(path))
            AddMixMotionFile(path);
        else if (path == mExtraMotionPath)
            PlayExtraMotion(path, mMotionName, false, 1);
        else
            return false;
        return true;
    }

    /// <returns>False for a file that isn't there yet; <see cref="LoadComplete"/> tells when it is.</returns>
    private bool AddClips(string path)
    {
        Template? file = LoadGo(path);
        if (file == null)
            return false;
        AnimationPlayer? source = file.Root.GetComponent<AnimationPlayer>();
        if (source == null)
            return true;
        foreach (AnimationState motion in source)
            mAnimation!.AddClip(motion.Clip, motion.Clip.Name);
        return true;
    }

    /// <summary>What doesn't come out of the model's own file.</summary>
    private void AddOtherClips()
    {
        foreach (string path in mMixMotionPaths)
            AddClips(path);
        if (mExtraMotionPath is not null)
            AddClips(mExtraMotionPath);
    }

    /// <summary>Begins what had no clip until now, or has another one.</summary>
    private void PlayWhatWaits()
    {
        if (mMixMotionName is { } mix && mAnimation![mix] != mCurMixMotion)
            AppendMixMotion(mix);
        if (mMotionName is { } name && (mCurrMotion is null || mAnimation![name] != mCurrMotion))
            Play(false, 1);
    }

    /// <summary>Nothing moves the model any more.</summary>
    private void Rest()
    {
        FreeMixMotion();
        if (mAnimation != null)
            mAnimation.StopClips();
        mCurrMotion = null;
        mLength = 0;
    }
}
