using Engine;

namespace Kestrun.Game;

/// <summary>
/// The one loader of asset bundles, and of the assets in them. Bundles open with all that they need, and close when
/// nobody uses them any more. Entities get theirs through <see cref="ResourceMgr"/>, which spreads them over the frames.
/// </summary>
public sealed partial class ResMgr : KxSingleton<ResMgr>
{
    public const string RESOURCES_PREFIX = "resources_";
    public const string ABNAME_SUFFIX = ".assets";
    /// <summary>The bundle of all scripts.</summary>
    public const string LUA_AB_NAME = "lua.assets";
    /// <summary>The bundle that says which bundle needs which.</summary>
    public const string AB_MANIFEST_NAME = "Resources";

    private const string ASSETS = "Assets/";
    private const string SCENE_EXTENSION = ".scene";

    private int AB_MAX_LOADING_COUNT = 500;
    private int ASSET_MAX_LOADING_COUNT = 500;
    private int mNewLoadAssetFlag = 1;

    public string manifestName => AB_MANIFEST_NAME;

    /// <summary>Entity templates that start loading in one frame.</summary>
    public int maxLoadAssetCount { get; private set; } = 1;

    /// <summary>Pooled objects rest inactive, instead of out of sight.</summary>
    public bool IsNewLoadAssetFlag => mNewLoadAssetFlag == 1;

    public override void Init()
    {
        Scenes.Loaded += OnSceneLoaded;
        Bundle.Unreadable += OnUnreadable;
    }

    public override void Loop() => StartDelayedReload();

    public override void Uninit()
    {
        Scenes.Loaded -= OnSceneLoaded;
        Bundle.Unreadable -= OnUnreadable;
        DoClean();
        ClearResources();
    }

    /// <summary>Open bundles and cached assets stay.</summary>
    public override void DoClean()
    {
        DoReconnectClean();
        if (GlobalConstant.IS_CLEAN_LUACACHE)
            luaCaches.Clear();
    }

    public void DoReconnectClean()
    {
        base.DoClean();
        mLevelUId = 0;
        mCheckedABs.Clear();
        ClearError();
    }

    public void ClearError() => GlobalContext.progressInfo.SetError(null);

    /// <summary>Closes every bundle and forgets every asset; those in use live on.</summary>
    public void ClearResources()
    {
        DestroyExtraTextures();
        CloseAll();
    }

    /// <summary>The same, but for the pictures of the first screens.</summary>
    public void CloseAll()
    {
        mNeedRemovePaths.Clear();
        mNeedRemovePaths.AddRange(mObjCaches.Keys);
        mNeedRemovePaths.AddRange(mStreamingAssetsObjCaches.Keys);
        foreach (Bundle bundle in mResourcesABCache.Values)
            bundle.Close(withObjects: false);
        mResourcesABCache.Clear();
        mABUseCount.Clear();
        mTopLevelABNames.Clear();
        mLoads.Clear();
        mNeededABs.Clear();
        mABCallbackDic.Clear();
        mDelayLoadABQueue.Clear();
        mLoadedSubAssetsDic.Clear();
        ClearNotifyDatas();
        mCurrLevelAB = null;
        ReleaseManifest();
        UnloadUnusedAssets();
    }

    /// <summary>Takes the tunables of the parameter table, once that has been loaded.</summary>
    public void InitAssetLoadParam()
    {
        if (ConfigHelper.GetParamConfig() is not { } parameters)
            return;
        AB_MAX_LOADING_COUNT = Read("maxABLoadingCount", AB_MAX_LOADING_COUNT);
        ASSET_MAX_LOADING_COUNT = Read("maxAssetLoadingCount", ASSET_MAX_LOADING_COUNT);
        maxLoadAssetCount = Read("maxLoadingEntityGameObject", maxLoadAssetCount);
        mNewLoadAssetFlag = Read("newLoadEntityGOFlag", mNewLoadAssetFlag);
        LogHelper.Info($"..............AB_MAX_LOADING_COUNT:{AB_MAX_LOADING_COUNT} " +
            $"ASSET_MAX_LOADING_COUNT:{ASSET_MAX_LOADING_COUNT} maxLoadAssetCount:{maxLoadAssetCount} " +
            $"mNewLoadAssetFlag:{mNewLoadAssetFlag}");

        int Read(string key, int current) => parameters.GetInt(key, -1) is > 0 and var value ? value : current;
    }

    /// <summary>All assets of a folder lie in one bundle, which is named after it.</summary>
    public static string GetABCacheKeyByAssetPath(string assetPath)
    {
        string path = CommonHelper.StandardizePath(assetPath);
        int end = path.LastIndexOf('/');
        string folder = end < 0 ? path : path[..end].Replace('/', '_');
        return RESOURCES_PREFIX + folder.ToLowerInvariant() + ABNAME_SUFFIX;
    }

    /// <summary>What to say of an asset that nobody can ever get; null for one that may come yet.</summary>
    /// <param name="part">One of those that lie within it.</param>
    public string? ExplainMissing(string path, Type type, string? part = null)
    {
        string bundleName = GetABCacheKeyByAssetPath(path);
        Bundle? bundle = GetABByName(bundleName);
        if (bundle == null)
            return GlobalContext.verMgr.GetFileVerInfo(bundleName) is null ? $"there is no asset \"{path}\"" : null;
        string name = GetAssetFullPathInsideAssetBundle(CommonHelper.StandardizePath(path));
        if (!bundle.Contains(name))
        {
            IEnumerable<string> known = bundle.AssetNames.Select(asset => asset.Replace(Bundle.RESOURCES_ROOT, ""));
            return $"there is no asset \"{path}\"{Advice.Meant(path, known)}";
        }
        if (part is null)
            return $"\"{path}\" has no {type.Name}";
        IEnumerable<string> parts = bundle.ReadWithSubs(name, type).Select(asset => asset.Name);
        return $"\"{path}\" has no {type.Name} \"{part}\"{Advice.Meant(part, parts)}";
    }

    public static string GetAssetFullPathInsideAssetBundle(string assetPath) =>
        CommonHelper.PathCombine("Assets", "Resources", assetPath);

    /// <summary>The bundle of a scene of the table "scene"; null for any other.</summary>
    public string? GetSceneABName(string sceneName)
    {
        foreach (Config.KxConfig record in ConfigHelper.GetConfigs(ResourceDefine.SceneCfg))
            if (record is Config.SceneConfig scene && scene.sceneName == sceneName)
                return scene.scenePath?.Replace(ASSETS, "").Replace('/', '_')
                    .Replace(SCENE_EXTENSION, ABNAME_SUFFIX).ToLowerInvariant();
        return null;
    }

    /// <summary>Bundles may be named without their ending.</summary>
    internal static string GetFullABName(string abName) =>
        abName == AB_MANIFEST_NAME || abName.Contains(ABNAME_SUFFIX) ? abName : abName + ABNAME_SUFFIX;

    private void OnSceneLoaded(string scene)
    {
        if (GlobalContext.loadingCanvas != null)
            GlobalContext.loadingCanvas.ShowOrHideLoadingWindow(false);
        UnloadUnusedAssets();
    }
}
