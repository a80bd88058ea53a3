using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>How things come and go.</content>
public sealed partial class SpriteMgr
{
    private const string CAMERA_GO_NAME = "Main Camera";
    /// <summary>Tries in one frame, and how far back somebody goes whose template isn't there yet.</summary>
    private const int MAX_LOAD_COUNT_PER_FRAME = 5;

    /// <summary>All things of a scene that doesn't go by chunks.</summary>
    private readonly List<SceneGOInfoExt> mBaseGOInfos = [];
    /// <summary>A thing stands in the list of each chunk that it reaches into.</summary>
    private readonly Dictionary<IntPair, List<SceneGOInfoExt>> mChunkGOInfoDict = [];
    private readonly List<IntPair> mLoadedChunks = [];
    private readonly List<SceneGOInfoExt> mSceneGOLoadList = [];
    private readonly Dictionary<string, Transform> mParentGODic = [];
    /// <summary>Those that stand in the scene, by their paths. They outlive the list.</summary>
    private readonly Dictionary<string, SceneGOInfoExt> mSceneGOCreated = [];
    private readonly Dictionary<string, Routine?> mTemplateLoads = [];
    private bool mIsDone;
    private double mLastRecodTime;

    private void Add(SceneGOInfoExt thing)
    {
        if (mSceneGOCreated.TryGetValue(thing.goPath, out SceneGOInfoExt? made) && made.go != null)
        {
            (thing.go, thing.renderers, thing.useCameraDepth) = (made.go, made.renderers, made.useCameraDepth);
            mSceneGOCreated[thing.goPath] = thing;
        }
        if (!mEnableChunkLoad)
        {
            mBaseGOInfos.Add(thing);
            return;
        }
        ChunkRect rect = thing.chunkRect;
        for (int x = rect.x; x < rect.x + rect.sizeX; x++)
        {
            for (int z = rect.z; z < rect.z + rect.sizeZ; z++)
            {
                if (!mChunkGOInfoDict.TryGetValue(new IntPair(x, z), out List<SceneGOInfoExt>? things))
                    mChunkGOInfoDict.Add(new IntPair(x, z), things = []);
                things.Add(thing);
            }
        }
    }

    private void BeginWave()
    {
        mIsDone = false;
        mLastRecodTime = Time.RealNow;
        LogHelper.Info("SpriteMgr : scene start load");
    }

    private void UpdateChunkLoading(IntPair lastCenter)
    {
        if (mCenterChunkPos == IntPair.None)
            return;
        foreach (SceneGOInfoExt thing in mBaseGOInfos)
            Want(thing);
        if (!mEnableChunkLoad)
            return;
        List<IntPair> toLoad = ListPool<IntPair>.Get(), toUnload = ListPool<IntPair>.Get();
        GetCurrentChunks(mCenterChunkPos, lastCenter, toLoad, toUnload);
        mChunkRectNeedLoad = Around(mCenterChunkPos);
        foreach (IntPair chunk in toUnload)
            UnloadChunk(chunk);
        // What stands from before belongs to no chunk that would be left.
        if (lastCenter == IntPair.None)
            foreach (SceneGOInfoExt thing in mSceneGOCreated.Values)
                LeaveBehind(thing);
        // Nobody waits for what was left behind before its turn came.
        mSceneGOLoadList.RemoveAll(static thing => !thing.loadedOrInLoadList);
        foreach (IntPair chunk in toLoad)
            LoadChunk(chunk);
        ListPool<IntPair>.Release(toLoad);
        ListPool<IntPair>.Release(toUnload);
    }

    private void LoadChunk(IntPair chunk)
    {
        if (!mChunkGOInfoDict.TryGetValue(chunk, out List<SceneGOInfoExt>? things))
            return;
        foreach (SceneGOInfoExt thing in things)
            Want(thing);
        mLoadedChunks.Add(chunk);
    }

    private void Want(SceneGOInfoExt thing)
    {
        if ((int)thing.quality > mQuality || thing.loadedOrInLoadList)
            return;
        thing.loadedOrInLoadList = true;
        if (thing.go.OrNull() is { ActiveInHierarchy: true })
            ShowDepth(thing);
        else
            mSceneGOLoadList.Add(thing);
    }

    private void UnloadChunk(IntPair chunk)
    {
        if (!mChunkGOInfoDict.TryGetValue(chunk, out List<SceneGOInfoExt>? things))
            return;
        foreach (SceneGOInfoExt thing in things)
            LeaveBehind(thing);
        mLoadedChunks.Remove(chunk);
    }

    /// <summary>What reaches into a chunk that is still needed stays.</summary>
    private void LeaveBehind(SceneGOInfoExt thing)
    {
        if (thing.chunkRect.Overlap(mChunkRectNeedLoad))
            return;
        if (thing.go != null)
            thing.go.SetActive(false);
        thing.loadedOrInLoadList = false;
        mDepthSceneGOs.Remove(thing);
    }

    private void LoadSome()
    {
        mIsArriving &= !isComplete || Time.Frame - mArrivalFrame < SETTLING;
        if (mSceneGOLoadList.Count > 0 && (mIsArriving || !GlobalContext.performManager.IsLowFps()))
            for (int i = 0; i < MAX_LOAD_COUNT_PER_FRAME && FindNext() is >= 0 and var next; i++)
                LoadSceneGO(next);
        if (mIsDone || mLoadedChunks.Count == 0 || mSceneGOLoadList.Count > 0)
            return;
        mIsDone = true;
        LogHelper.Info(string.Create(CultureInfo.InvariantCulture,
            $"SpriteMgr :: scene load up ! use {Time.RealNow - mLastRecodTime}"));
    }

    /// <summary>The first one that doesn't wait for its template; -1 for none.</summary>
    private int FindNext()
    {
        for (int i = 0; i < mSceneGOLoadList.Count; i++)
            if (mSceneGOLoadList[i].go != null ||
                mTemplateLoads.GetValueOrDefault(mSceneGOLoadList[i].prefab) is not { IsDone: false })
                return i;
        return -1;
    }

    private void LoadSceneGO(int place)
    {
        SceneGOInfoExt thing = mSceneGOLoadList[place];
        mSceneGOLoadList.RemoveAt(place);
        if (thing.go != null)
            thing.go.SetActive(true);
        else if (!TryCreate(thing))
            return;
        ShowDepth(thing);
    }

    private Transform? FindParent(SceneGOInfoExt thing)
    {
        int end = thing.goPath.LastIndexOf('/');
        string path = end < 0 ? "" : thing.goPath[..end];
        if (mParentGODic.TryGetValue(path, out Transform? known) && known != null)
            return known;
        SceneObject? parent = SceneObject.Find(path);
        if (parent != null)
            return mParentGODic[path] = parent.Transform;
        LogHelper.Warning($"SpriteMgr: parent can't find go {thing.goPath}");
        return null;
    }

    /// <summary>
    /// While the template is on its way, the thing waits a little behind the others. One that doesn't exist is said once.
    /// </summary>
    private Template? FindTemplate(SceneGOInfoExt thing)
    {
        string path = thing.prefab;
        if (GlobalContext.resMgr.GetCacheObj(path) is Template template)
            return template;
        if (!mTemplateLoads.TryGetValue(path, out Routine? load))
        {
            mTemplateLoads[path] = KxCoroutine.Execute(
                GlobalContext.resMgr.LoadResourceAsync(path, typeof(Template), true, 0, false));
            mSceneGOLoadList.Insert(Math.Min(mSceneGOLoadList.Count, MAX_LOAD_COUNT_PER_FRAME), thing);
        }
        else if (load is not null)
        {
            mTemplateLoads[path] = null;
            LogHelper.Warning($"SpriteMgr: there is no {path} to stand at {thing.goPath}");
        }
        return null;
    }

    private bool TryCreate(SceneGOInfoExt thing)
    {
        Transform? parent = FindParent(thing);
        Template? template = parent == null ? null : FindTemplate(thing);
        if (template == null)
            return false;
        SceneObject go = template.Instantiate();
        thing.go = go;
        mSceneGOCreated[thing.goPath] = thing;
        go.Name = thing.goPath[(thing.goPath.LastIndexOf('/') + 1)..];
        go.Transform.SetParent(parent);
        if (thing.goPath.Contains(CAMERA_GO_NAME))
            CommonHelper.ResetTransform(go.Transform);
        else
        {
            go.Transform.Position = MathHelper.ToVector3(thing.info.pos);
            go.Transform.Rotation = Angles.ToRotation(MathHelper.ToVector3(thing.info.rot));
            go.Transform.LocalScale = MathHelper.ToVector3(thing.info.scale);
        }
        go.GetInChildren(thing.renderers);
        PlaceLights(thing);
        thing.useCameraDepth = thing.renderers.Exists(UsesCameraDepth);
        return true;
    }

    /// <summary>Where each mesh finds its light in the scene's light maps: "index|scale x|scale y|offset x|offset y".</summary>
    private static void PlaceLights(SceneGOInfoExt thing)
    {
        int next = 0;
        foreach (Renderer renderer in thing.renderers)
        {
            if (renderer is not MeshRenderer || next >= (thing.info.lights?.Length ?? 0))
                continue;
            string[] parts = thing.info.lights![next++].Split('|');
            if (parts.Length <= 4)
                continue;
            renderer.LightMapIndex = (int)Read(parts[0]);
            renderer.LightMapOffset = new Vector4(Read(parts[1]), Read(parts[2]), Read(parts[3]), Read(parts[4]));
        }

        static float Read(string text) => float.TryParse(text, CultureInfo.InvariantCulture, out float value) ? value : 0;
    }
}
