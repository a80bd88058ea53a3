using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Brings a scene's things in while the hero walks, so that a wide land needs neither much memory nor a long wait. The
/// ground is cut into square chunks; things stand in those around the point at which the camera looks. Only a few are
/// made in each frame, and none while the game is slow, unless the hero has just arrived: the player doesn't see the land before
/// they stand. Who has been there once is only hidden.
/// </summary>
public sealed partial class SpriteMgr(SceneManager scene) : BaseMgr(scene, nameof(SpriteMgr))
{
    /// <summary>Frames after an arrival in which the camera finds its place.</summary>
    private const int SETTLING = 30;
    /// <summary>Chunks on each side, further than any camera looks. Each costs a little, also where nothing stands.</summary>
    private const int WIDEST = 64;

    private readonly SceneManager mScene = scene;
    private readonly ChunkLoadParams mChunkLoadParams = new();
    private IntPair mCenterChunkPos = IntPair.None;
    private ChunkRect mChunkRectNeedLoad;
    private int mQuality = -1;
    private bool mEnabled;
    private bool mEnableChunkLoad;
    private bool mIsLoadRangeChanged;
    private bool mIsArriving;
    private int mArrivalFrame;

    /// <summary>All that is needed around the point at which the camera looks stands there.</summary>
    public bool isComplete => mEnabled && mCenterChunkPos != IntPair.None && mSceneGOLoadList.Count == 0;

    /// <summary>How the scripts' camera looks at the land.</summary>
    public sealed class ChunkLoadParams
    {
        /// <summary>Nothing comes before there is one.</summary>
        public Transform? cameraTransform;
        /// <summary>Metres ahead of the camera to the middle of what is needed.</summary>
        public float viewDist = 10;
        /// <summary>Chunks on each side of the middle one.</summary>
        public int loadRange = 2;
    }

    public override void OnInit() => events.Listen(KxEventType.OnQualityyChange, OnQualityyChange);
    public override void OnUninit() => Clear();
    public override void OnBefore() => mEnabled = false;

    public override void OnAfter()
    {
        mEnabled = true;
        mIsArriving = true;
        mArrivalFrame = Time.Frame;
        // Some went with their scene.
        foreach ((string path, SceneGOInfoExt thing) in mSceneGOCreated)
            if (thing.go == null)
                mSceneGOCreated.Remove(path);
        FindDepthRenderers();
    }

    public override void OnLoop()
    {
        if (!mEnabled)
            return;
        FollowCamera();
        LoadSome();
        UpdateCameraDepth();
    }

    /// <summary>Reads what the scene brings in. The scene itself may come later, or stand already.</summary>
    public void LoadSceneConfig(string sceneName)
    {
        Clear();
        mQuality = GlobalContext.performManager.GetSetting(Setting.QUALITY_TYPE, PerformManager.MID);
        mEnableChunkLoad = mScene.GetSceneData().sceneConfig?.enableChunkLoad ?? false;
        foreach ((string path, KxConfig record) in
            GlobalContext.streamcfgManager.LoadSceneConfig($"scene/{sceneName}", nameof(SceneGoInfo)))
            if (record is SceneGoInfo info)
                Add(new SceneGOInfoExt(info, path));
        BeginWave();
    }

    /// <param name="cameraTransform">Null keeps the one that there is, as do lengths of 0.</param>
    public void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange)
    {
        if (cameraTransform != null)
            mChunkLoadParams.cameraTransform = cameraTransform;
        if (viewDist > 0)
            mChunkLoadParams.viewDist = viewDist;
        loadRange = Math.Min(loadRange, WIDEST);
        if (loadRange <= 0 || loadRange == mChunkLoadParams.loadRange)
            return;
        mChunkLoadParams.loadRange = loadRange;
        mIsLoadRangeChanged = true;
    }

    /// <summary>A finer picture brings further things in at once; a simpler one lets them stand until they are far.</summary>
    public void OnQualityyChange(long quality)
    {
        if (quality == mQuality)
            return;
        mQuality = (int)quality;
        mLoadedChunks.Clear();
        foreach (SceneGOInfoExt thing in mSceneGOLoadList)
            thing.loadedOrInLoadList = false;
        mSceneGOLoadList.Clear();
        UpdateChunkLoading(IntPair.None);
        BeginWave();
    }

    /// <summary>Forgets the list. What was made from it stays in the scene, and is known again by the next list.</summary>
    public void Clear()
    {
        mBaseGOInfos.Clear();
        mChunkGOInfoDict.Clear();
        mParentGODic.Clear();
        mLoadedChunks.Clear();
        mSceneGOLoadList.Clear();
        mTemplateLoads.Clear();
        mDepthSceneGOs.Clear();
        mCenterChunkPos = IntPair.None;
        mIsDone = false;
    }

    private void FollowCamera()
    {
        Transform? camera = mChunkLoadParams.cameraTransform;
        if (camera == null)
            return;
        IntPair center = WorldPosToChunkPos(camera.Position + camera.Forward * mChunkLoadParams.viewDist);
        if (center == mCenterChunkPos)
            return;
        IntPair last = mCenterChunkPos;
        mCenterChunkPos = center;
        UpdateChunkLoading(last);
    }
}
