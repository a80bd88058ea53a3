using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Creates the objects of a scene while the hero moves, so that a large scene needs little memory and a short loading
/// time. The ground is divided into square chunks, and only objects near the point that the camera looks at are created:
/// a few in each frame, and none while the frame rate is low. After an arrival the frame rate is ignored, because the
/// player sees the scene only when its objects exist. Objects that are no longer needed are hidden, not destroyed.
/// </summary>
public sealed partial class SpriteMgr(SceneManager scene) : BaseMgr(scene, nameof(SpriteMgr))
{
    /// <summary>The number of frames that the camera needs to reach its position after an arrival.</summary>
    private const int CAMERA_SETTLE_FRAMES = 30;
    /// <summary>
    /// The maximum load range, which is larger than the view of any camera. It limits the time that is needed for empty
    /// chunks.
    /// </summary>
    private const int MAX_LOAD_RANGE = 64;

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

    /// <summary>True if all objects near the point that the camera looks at have been created.</summary>
    public bool isComplete => mEnabled && mCenterChunkPos != IntPair.None && mSceneGOLoadList.Count == 0;

    /// <summary>Values of the scripts' camera that decide which chunks are needed.</summary>
    public sealed class ChunkLoadParams
    {
        /// <summary>The transform of the scripts' camera. Nothing is loaded until the scripts have set it.</summary>
        public Transform? cameraTransform;
        /// <summary>Metres from the camera to the center of the needed chunks.</summary>
        public float viewDist = 10;
        /// <summary>The number of needed chunks on each side of the center.</summary>
        public int loadRange = 2;
    }

    public override void OnInit() => events.Listen(KxEventType.OnQualityyChange, OnQualityyChange);
    public override void OnUninit() => Clear();
    public override void OnBefore() => mEnabled = false;

    public override void OnAfter()
    {
        // The scene has changed. Until the camera has settled, objects are loaded even at a low frame rate.
        mEnabled = true;
        mIsArriving = true;
        mArrivalFrame = Time.Frame;
        // Forget the objects that were destroyed together with their scene.
        foreach ((string path, SceneGOInfoExt entry) in mSceneGOCreated)
            if (entry.go == null)
                mSceneGOCreated.Remove(path);
        CollectDepthRenderers();
    }

    public override void OnLoop()
    {
        if (!mEnabled)
            return;
        UpdateCenterChunk();
        LoadPendingObjects();
        EnableOrDisableDepthTexture();
    }

    /// <summary>Loads the list of a scene's objects. This works before or after the scene itself has been loaded.</summary>
    public void LoadSceneConfig(string sceneName)
    {
        Clear();
        mQuality = GlobalContext.performManager.GetSetting(Setting.QUALITY_TYPE, PerformManager.MID);
        mEnableChunkLoad = mScene.GetSceneData().sceneConfig?.enableChunkLoad ?? false;
        var records = GlobalContext.streamcfgManager.LoadSceneConfig($"scene/{sceneName}", nameof(SceneGoInfo));
        foreach ((string path, KxConfig record) in records)
            if (record is SceneGoInfo info)
                AddObject(new SceneGOInfoExt(info, path));
        RecordLoadStart();
    }

    /// <summary>Sets the values that decide which chunks are needed. Null or 0 leaves a value unchanged.</summary>
    /// <param name="viewDist">Metres from the camera to the center of the needed chunks.</param>
    /// <param name="loadRange">The number of needed chunks on each side of the center.</param>
    public void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange)
    {
        if (cameraTransform != null)
            mChunkLoadParams.cameraTransform = cameraTransform;
        if (viewDist > 0)
            mChunkLoadParams.viewDist = viewDist;
        loadRange = Math.Min(loadRange, MAX_LOAD_RANGE);
        if (loadRange <= 0 || loadRange == mChunkLoadParams.loadRange)
            return;
        mChunkLoadParams.loadRange = loadRange;
        mIsLoadRangeChanged = true;
    }

    /// <summary>
    /// Applies a new quality of the graphics. A higher quality creates additional objects immediately. A lower quality
    /// keeps the existing objects until they are far away.
    /// </summary>
    public void OnQualityyChange(long quality)
    {
        if (quality == mQuality)
            return;
        mQuality = (int)quality;
        mLoadedChunks.Clear();
        foreach (SceneGOInfoExt entry in mSceneGOLoadList)
            entry.loadedOrInLoadList = false;
        mSceneGOLoadList.Clear();
        // Without a previous center, all chunks are checked again.
        UpdateChunkLoading(IntPair.None);
        RecordLoadStart();
    }

    /// <summary>Clears the list of objects. Created objects stay in the scene, and the next list uses them again.</summary>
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

    private void UpdateCenterChunk()
    {
        Transform? camera = mChunkLoadParams.cameraTransform;
        if (camera == null)
            return;
        IntPair center = WorldPosToChunkPos(camera.Position + camera.Forward * mChunkLoadParams.viewDist);
        if (center == mCenterChunkPos)
            return;
        IntPair lastCenter = mCenterChunkPos;
        mCenterChunkPos = center;
        UpdateChunkLoading(lastCenter);
    }
}
