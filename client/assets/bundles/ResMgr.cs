using Engine;
using Kestrun.Config;

namespace Kestrun.Game;

/// <summary>
/// The loader of asset bundles and of the assets in them. Opening a bundle also opens the bundles that it depends on,
/// and a bundle closes after its last use. Entities load their assets through <see cref="ResourceMgr"/>, which spreads
/// the work over several frames.
/// </summary>
public sealed partial class ResMgr : KxSingleton<ResMgr>
{
    public const string RESOURCES_PREFIX = "resources_";
    public const string ABNAME_SUFFIX = ".assets";
    /// <summary>The bundle that holds all scripts.</summary>
    public const string LUA_AB_NAME = "lua.assets";
    /// <summary>The bundle that holds the manifest, which lists the dependencies of all bundles.</summary>
    public const string AB_MANIFEST_NAME = "Resources";

    private const string ASSETS_FOLDER = "Assets/";
    private const string SCENE_EXTENSION = ".scene";

    // The parameter table can change these two limits, although their names are those of constants.
    private int AB_MAX_LOADING_COUNT = 500;
    private int ASSET_MAX_LOADING_COUNT = 500;
    /// <summary>1 to deactivate pooled objects; 2 to leave them active.</summary>
    private int mNewLoadAssetFlag = 1;

    public string manifestName => AB_MANIFEST_NAME;

    /// <summary>The number of entity templates that may start loading in one frame.</summary>
    public int maxLoadAssetCount { get; private set; } = 1;

    /// <summary>
    /// True if pooled objects are deactivated. Otherwise they stay active, at a position that no camera sees.
    /// </summary>
    public bool IsNewLoadAssetFlag => mNewLoadAssetFlag == 1;

    public override void Init()
    {
        Scenes.Loaded += OnSceneLoaded;
        Bundle.ReadFailed += OnBundleUnreadable;
    }

    public override void Loop() => StartNextDelayedLoad();

    public override void Uninit()
    {
        Scenes.Loaded -= OnSceneLoaded;
        Bundle.ReadFailed -= OnBundleUnreadable;
        DoClean();
        ClearResources();
    }

    /// <summary>Resets what belongs to the current login. Open bundles and cached assets stay.</summary>
    public override void DoClean()
    {
        DoReconnectClean();
        if (GlobalConstant.IS_CLEAN_LUACACHE)
            luaCaches.Clear();
    }

    public void DoReconnectClean()
    {
        base.DoClean();
        mWantedLevelUId = 0;
        mCheckedABs.Clear();
        ClearError();
    }

    public void ClearError() => GlobalContext.progressInfo.SetError(null);

    /// <summary>Closes all bundles and clears all caches. Assets that are still in use stay alive.</summary>
    public void ClearResources()
    {
        DestroyExtraTextures();
        CloseAllBundles();
    }

    /// <summary>Does the same as <see cref="ClearResources"/>, but keeps the textures of the first screens.</summary>
    public void CloseAllBundles()
    {
        // Mark all cached assets, so that UnloadUnusedAssets removes them from the caches.
        mNeedRemovePaths.Clear();
        mNeedRemovePaths.AddRange(mObjCaches.Keys);
        mNeedRemovePaths.AddRange(mStreamingAssetsObjCaches.Keys);
        foreach (Bundle bundle in mResourcesABCache.Values)
            bundle.Close(withObjects: false);
        mResourcesABCache.Clear();
        mABUseCount.Clear();
        mTopLevelABNames.Clear();
        mRunningLoads.Clear();
        mHeldDependencies.Clear();
        mABCallbackDic.Clear();
        mDelayLoadABQueue.Clear();
        mLoadedSubAssetsDic.Clear();
        ClearNotifyDatas();
        mCurrLevelAB = null;
        ReleaseManifest();
        UnloadUnusedAssets();
    }

    /// <summary>
    /// Reads the loader's settings from the parameter table. Call it after that table has been loaded.
    /// </summary>
    public void InitAssetLoadParam()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        if (parameters is null)
            return;
        AB_MAX_LOADING_COUNT = ReadPositive("maxABLoadingCount", AB_MAX_LOADING_COUNT);
        ASSET_MAX_LOADING_COUNT = ReadPositive("maxAssetLoadingCount", ASSET_MAX_LOADING_COUNT);
        maxLoadAssetCount = ReadPositive("maxLoadingEntityGameObject", maxLoadAssetCount);
        // This flag is 1 for "on" and 2 for "off".
        mNewLoadAssetFlag = ReadPositive("newLoadEntityGOFlag", mNewLoadAssetFlag);
        LogHelper.Info($"..............AB_MAX_LOADING_COUNT:{AB_MAX_LOADING_COUNT} " +
            $"ASSET_MAX_LOADING_COUNT:{ASSET_MAX_LOADING_COUNT} maxLoadAssetCount:{maxLoadAssetCount} " +
            $"mNewLoadAssetFlag:{mNewLoadAssetFlag}");

        int ReadPositive(string key, int defaultValue)
        {
            int value = parameters.GetInt(key, -1);
            return value > 0 ? value : defaultValue;
        }
    }

    /// <summary>
    /// Returns the name of the bundle that holds an asset. Each folder of assets has one bundle, named after it.
    /// </summary>
    public static string GetABCacheKeyByAssetPath(string assetPath)
    {
        string path = CommonHelper.StandardizePath(assetPath);
        int end = path.LastIndexOf('/');
        string folder = end < 0 ? path : path[..end].Replace('/', '_');
        return RESOURCES_PREFIX + folder.ToLowerInvariant() + ABNAME_SUFFIX;
    }

    /// <summary>Returns an error text for an asset that couldn't be loaded.</summary>
    /// <param name="part">
    /// The name of an asset inside the file, such as one sprite of a sheet; null for the file itself.
    /// </param>
    /// <returns>Null if the asset's bundle exists but isn't open: the asset may still load later.</returns>
    public string? DescribeMissingAsset(string path, Type type, string? part = null)
    {
        string bundleName = GetABCacheKeyByAssetPath(path);
        Bundle? bundle = GetABByName(bundleName);
        if (bundle == null)
        {
            bool canStillLoad = GlobalContext.verMgr.GetFileVerInfo(bundleName) is not null;
            return canStillLoad ? null : $"there is no asset \"{path}\"";
        }

        string name = GetAssetFullPathInsideAssetBundle(CommonHelper.StandardizePath(path));
        if (!bundle.Contains(name))
        {
            IEnumerable<string> knownPaths = bundle.AssetNames.Select(asset => asset.Replace(Bundle.RESOURCES_ROOT, ""));
            return $"there is no asset \"{path}\"{Advice.SuggestClosest(path, knownPaths)}";
        }
        if (part is null)
            return $"\"{path}\" has no {type.Name}";

        IEnumerable<string> knownParts = bundle.ReadWithSubAssets(name, type).Select(asset => asset.Name);
        return $"\"{path}\" has no {type.Name} \"{part}\"{Advice.SuggestClosest(part, knownParts)}";
    }

    public static string GetAssetFullPathInsideAssetBundle(string assetPath) =>
        CommonHelper.PathCombine("Assets", "Resources", assetPath);

    /// <summary>
    /// Returns the name of the bundle that holds a scene, or null if the table "scene" doesn't list the scene.
    /// </summary>
    public string? GetSceneABName(string sceneName)
    {
        foreach (KxConfig record in ConfigHelper.GetConfigs(ResourceDefine.SceneCfg))
        {
            if (record is not SceneConfig scene || scene.sceneName != sceneName)
                continue;
            // "Assets/Scene/valley.scene" becomes "scene_valley.assets".
            string? path = scene.scenePath?.Replace(ASSETS_FOLDER, "");
            return path?.Replace('/', '_').Replace(SCENE_EXTENSION, ABNAME_SUFFIX).ToLowerInvariant();
        }
        return null;
    }

    /// <summary>Adds the extension to a bundle's name if it isn't there yet.</summary>
    internal static string GetFullABName(string abName)
    {
        if (abName == AB_MANIFEST_NAME || abName.Contains(ABNAME_SUFFIX))
            return abName;
        return abName + ABNAME_SUFFIX;
    }

    private void OnSceneLoaded(string scene)
    {
        if (GlobalContext.loadingCanvas != null)
            GlobalContext.loadingCanvas.ShowOrHideLoadingWindow(false);
        UnloadUnusedAssets();
    }
}
