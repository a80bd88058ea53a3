using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>Creates, shows and hides the scene's objects.</content>
public sealed partial class SpriteMgr
{
    private const string CAMERA_GO_NAME = "Main Camera";
    /// <summary>
    /// The maximum number of objects that are loaded in a frame. An object whose template isn't loaded yet moves back by
    /// the same number of places in the queue.
    /// </summary>
    private const int MAX_LOAD_COUNT_PER_FRAME = 5;

    /// <summary>All objects of a scene that isn't divided into chunks.</summary>
    private readonly List<SceneGOInfoExt> mBaseGOInfos = [];
    /// <summary>The objects in each chunk. An object that extends into several chunks is in several lists.</summary>
    private readonly Dictionary<IntPair, List<SceneGOInfoExt>> mChunkGOInfoDict = [];
    private readonly List<IntPair> mLoadedChunks = [];
    private readonly List<SceneGOInfoExt> mSceneGOLoadList = [];
    private readonly Dictionary<string, Transform> mParentGODic = [];
    /// <summary>
    /// The objects that have been created, by their paths. They remain when another list of objects is loaded.
    /// </summary>
    private readonly Dictionary<string, SceneGOInfoExt> mSceneGOCreated = [];
    /// <summary>
    /// The routine that loads each template, by the template's path. Null if the template doesn't exist, and this has
    /// already been logged.
    /// </summary>
    private readonly Dictionary<string, Routine?> mTemplateLoads = [];
    /// <summary>True if the end of the loading has been logged.</summary>
    private bool mIsDone;
    private double mLoadStartTime;

    private void AddObject(SceneGOInfoExt entry)
    {
        // After a reconnection, the objects of the scene still exist. Use them again.
        if (mSceneGOCreated.TryGetValue(entry.goPath, out SceneGOInfoExt? existing) && existing.go != null)
        {
            entry.go = existing.go;
            entry.renderers = existing.renderers;
            entry.useCameraDepth = existing.useCameraDepth;
            mSceneGOCreated[entry.goPath] = entry;
        }
        if (!mEnableChunkLoad)
        {
            mBaseGOInfos.Add(entry);
            return;
        }
        ChunkRect rect = entry.chunkRect;
        for (int x = rect.x; x < rect.x + rect.sizeX; x++)
        {
            for (int z = rect.z; z < rect.z + rect.sizeZ; z++)
            {
                var chunk = new IntPair(x, z);
                if (!mChunkGOInfoDict.TryGetValue(chunk, out List<SceneGOInfoExt>? entries))
                {
                    entries = [];
                    mChunkGOInfoDict.Add(chunk, entries);
                }
                entries.Add(entry);
            }
        }
    }

    private void RecordLoadStart()
    {
        mIsDone = false;
        mLoadStartTime = Time.RealNow;
        LogHelper.Info("SpriteMgr : scene start load");
    }

    private void UpdateChunkLoading(IntPair lastCenter)
    {
        if (mCenterChunkPos == IntPair.None)
            return;
        foreach (SceneGOInfoExt entry in mBaseGOInfos)
            RequestObject(entry);
        if (!mEnableChunkLoad)
            return;

        List<IntPair> toLoad = ListPool<IntPair>.Get();
        List<IntPair> toUnload = ListPool<IntPair>.Get();
        GetCurrentChunks(mCenterChunkPos, lastCenter, toLoad, toUnload);
        mChunkRectNeedLoad = GetNeededRect(mCenterChunkPos);
        foreach (IntPair chunk in toUnload)
            UnloadChunk(chunk);
        // Without a previous center the loaded chunks are unknown, so check all objects that were created earlier.
        if (lastCenter == IntPair.None)
            foreach (SceneGOInfoExt entry in mSceneGOCreated.Values)
                HideIfUnneeded(entry);
        // Remove queued objects that are no longer needed.
        mSceneGOLoadList.RemoveAll(static entry => !entry.loadedOrInLoadList);
        foreach (IntPair chunk in toLoad)
            LoadChunk(chunk);
        ListPool<IntPair>.Release(toLoad);
        ListPool<IntPair>.Release(toUnload);
    }

    private void LoadChunk(IntPair chunk)
    {
        if (!mChunkGOInfoDict.TryGetValue(chunk, out List<SceneGOInfoExt>? entries))
            return;
        foreach (SceneGOInfoExt entry in entries)
            RequestObject(entry);
        mLoadedChunks.Add(chunk);
    }

    private void RequestObject(SceneGOInfoExt entry)
    {
        if ((int)entry.quality > mQuality || entry.loadedOrInLoadList)
            return;
        entry.loadedOrInLoadList = true;
        // An object that is already visible needn't be loaded.
        if (entry.go.OrNull() is { ActiveInHierarchy: true })
            AddDepthObject(entry);
        else
            mSceneGOLoadList.Add(entry);
    }

    private void UnloadChunk(IntPair chunk)
    {
        if (!mChunkGOInfoDict.TryGetValue(chunk, out List<SceneGOInfoExt>? entries))
            return;
        foreach (SceneGOInfoExt entry in entries)
            HideIfUnneeded(entry);
        mLoadedChunks.Remove(chunk);
    }

    /// <summary>Hides an object, unless it extends into a chunk that is still needed.</summary>
    private void HideIfUnneeded(SceneGOInfoExt entry)
    {
        if (entry.chunkRect.Overlap(mChunkRectNeedLoad))
            return;
        if (entry.go != null)
            entry.go.SetActive(false);
        entry.loadedOrInLoadList = false;
        mDepthSceneGOs.Remove(entry);
    }

    private void LoadPendingObjects()
    {
        bool hasCameraSettled = Time.Frame - mArrivalFrame >= CAMERA_SETTLE_FRAMES;
        if (isComplete && hasCameraSettled)
            mIsArriving = false;

        // A low frame rate delays the objects, except after the arrival in a scene.
        if (mSceneGOLoadList.Count > 0 && (mIsArriving || !GlobalContext.performManager.IsLowFps()))
            LoadNextObjects();

        // Log the end of the loading once.
        if (mIsDone || mLoadedChunks.Count == 0 || mSceneGOLoadList.Count > 0)
            return;
        mIsDone = true;
        LogHelper.Info(string.Create(CultureInfo.InvariantCulture,
            $"SpriteMgr :: scene load up ! use {Time.RealNow - mLoadStartTime}"));
    }

    private void LoadNextObjects()
    {
        for (int i = 0; i < MAX_LOAD_COUNT_PER_FRAME; i++)
        {
            int index = GetNextLoadable();
            if (index < 0)
                return;
            LoadSceneGO(index);
        }
    }

    /// <summary>Returns the index of the first queued object whose template isn't loading, or -1.</summary>
    private int GetNextLoadable()
    {
        for (int i = 0; i < mSceneGOLoadList.Count; i++)
        {
            SceneGOInfoExt entry = mSceneGOLoadList[i];
            // An object that already exists only has to be shown, and needs no template.
            if (entry.go != null || !IsTemplateLoading(entry.prefab))
                return i;
        }
        return -1;
    }

    private bool IsTemplateLoading(string path) => mTemplateLoads.GetValueOrDefault(path) is { IsDone: false };

    private void LoadSceneGO(int index)
    {
        SceneGOInfoExt entry = mSceneGOLoadList[index];
        mSceneGOLoadList.RemoveAt(index);
        if (entry.go != null)
        {
            entry.go.SetActive(true);
        }
        else
        {
            bool isCreated = TryCreateObject(entry);
            if (!isCreated)
                return;
        }
        AddDepthObject(entry);
    }

    private Transform? GetParent(SceneGOInfoExt entry)
    {
        int end = entry.goPath.LastIndexOf('/');
        string path = end < 0 ? "" : entry.goPath[..end];
        if (mParentGODic.TryGetValue(path, out Transform? known) && known != null)
            return known;
        SceneObject? parent = SceneObject.Find(path);
        if (parent == null)
        {
            LogHelper.Warning($"SpriteMgr: parent can't find go {entry.goPath}");
            return null;
        }
        mParentGODic[path] = parent.Transform;
        return parent.Transform;
    }

    /// <summary>
    /// Returns the template of an object. If it isn't loaded yet, starts to load it, moves the object back in the queue
    /// and returns null. A template that doesn't exist is logged once.
    /// </summary>
    private Template? GetTemplateOrStartLoad(SceneGOInfoExt entry)
    {
        string path = entry.prefab;
        if (GlobalContext.resMgr.GetCacheObj(path) is Template template)
            return template;
        if (!mTemplateLoads.TryGetValue(path, out Routine? load))
        {
            mTemplateLoads[path] = KxCoroutine.Execute(
                GlobalContext.resMgr.LoadResourceAsync(path, typeof(Template), bNeedCache: true, notifyData: 0, isSync: false));
            // Try this object again after the next few objects.
            mSceneGOLoadList.Insert(Math.Min(mSceneGOLoadList.Count, MAX_LOAD_COUNT_PER_FRAME), entry);
        }
        else if (load is not null)
        {
            // Objects whose template is still loading aren't tried, so the routine has finished without a template. Null
            // means that this has been logged.
            mTemplateLoads[path] = null;
            LogHelper.Warning($"SpriteMgr: the template {path} of {entry.goPath} doesn't exist");
        }
        return null;
    }

    private bool TryCreateObject(SceneGOInfoExt entry)
    {
        Transform? parent = GetParent(entry);
        Template? template = parent == null ? null : GetTemplateOrStartLoad(entry);
        if (template == null)
            return false;

        SceneObject go = template.Instantiate();
        entry.go = go;
        mSceneGOCreated[entry.goPath] = entry;
        go.Name = entry.goPath[(entry.goPath.LastIndexOf('/') + 1)..];
        go.Transform.SetParent(parent);
        // A camera is always at the position of its parent.
        if (entry.goPath.Contains(CAMERA_GO_NAME))
        {
            CommonHelper.ResetTransform(go.Transform);
        }
        else
        {
            go.Transform.Position = MathHelper.ToVector3(entry.info.pos);
            go.Transform.Rotation = Angles.ToRotation(MathHelper.ToVector3(entry.info.rot));
            go.Transform.LocalScale = MathHelper.ToVector3(entry.info.scale);
        }

        go.GetInChildren(entry.renderers);
        SetLightMaps(entry);
        entry.useCameraDepth = entry.renderers.Exists(UsesCameraDepth);
        return true;
    }

    /// <summary>Assigns each mesh its part of the scene's light maps.</summary>
    private static void SetLightMaps(SceneGOInfoExt entry)
    {
        const int PART_COUNT = 5;
        string[] lightMaps = entry.info.lights ?? [];
        int next = 0;
        foreach (Renderer renderer in entry.renderers)
        {
            if (renderer is not MeshRenderer || next >= lightMaps.Length)
                continue;
            // The format is "index|scale x|scale y|offset x|offset y".
            string[] parts = lightMaps[next].Split('|');
            next++;
            if (parts.Length < PART_COUNT)
                continue;
            renderer.LightMapIndex = (int)ParseNumber(parts[0]);
            renderer.LightMapOffset = new Vector4(
                ParseNumber(parts[1]), ParseNumber(parts[2]), ParseNumber(parts[3]), ParseNumber(parts[4]));
        }
    }

    private static float ParseNumber(string text) =>
        float.TryParse(text, CultureInfo.InvariantCulture, out float value) ? value : 0;
}
