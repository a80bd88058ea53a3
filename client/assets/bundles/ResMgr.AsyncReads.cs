using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Reads assets over several frames, and opens their bundles first where necessary. A caller can pass the ID of a
/// requester, such as an entity: then an event with this ID reports the result. Only one read with a requester runs at
/// a time; the others wait in a queue.
/// </content>
public sealed partial class ResMgr
{
    private readonly Queue<ResourceAsyncLoadData> mResourceAsyncLoadDatas = [];
    /// <summary>True while a read with a requester runs, and until its event has been handled.</summary>
    private bool mIsReadingForRequester;
    /// <summary>The read with a requester that is running; default if there is none.</summary>
    private ResourceAsyncLoadData mReadForRequester;

    /// <summary>The paths of the assets that the next level needs.</summary>
    public List<string>? levelPreloadAssetList { get; set; }

    /// <summary>The arguments of one read.</summary>
    /// <param name="notifyData">The requester's ID; 0 if no event is needed.</param>
    /// <param name="bIsSubResources">True to read the assets inside the file, such as the sprites of a sheet.</param>
    public readonly record struct ResourceAsyncLoadData(
        string path, Type? type, bool bNeedCache, long notifyData, bool bIsSubResources);

    [Given] public bool NeedDelayLoadResourceAsync() => mIsReadingForRequester;

    /// <summary>Cancels all events that requesters still wait for.</summary>
    public void ClearNotifyDatas()
    {
        mIsReadingForRequester = false;
        mReadForRequester = default;
        mResourceAsyncLoadDatas.Clear();
    }

    /// <summary>
    /// Starts to unpack an asset on other threads, so that reading it later takes less time. Does nothing if the
    /// asset's bundle isn't open.
    /// </summary>
    public void Prefetch(string path)
    {
        path = CommonHelper.StandardizePath(path);
        if (IsResourceLoaded(path))
            return;
        Bundle? bundle = GetABOfAsset(path);
        if (bundle != null)
            bundle.Preload(GetAssetFullPathInsideAssetBundle(path));
    }

    public IEnumerator LoadResourceABAsync(string abName, bool isSync)
    {
        if (!IsAbLoaded(abName))
            yield return KxCoroutine.Execute(LoadGameAB(abName, isDependency: true, isSync, isLoadDependencyAB: true));
    }

    public IEnumerator LoadResourceAsync(string path, Type? type, bool bNeedCache, long notifyData, bool isSync)
    {
        path = CommonHelper.StandardizePath(path);
        var read = new ResourceAsyncLoadData(path, type, bNeedCache, notifyData, bIsSubResources: false);
        return ReadAndNotify(read, isSync);
    }

    /// <summary>
    /// A routine that reads many assets into the cache, and then raises <see
    /// cref="KxEventType.OnAssetAllLoadComplete"/>, even if some of them couldn't be read.
    /// </summary>
    public IEnumerator LoadAssets(List<string> assetPaths, bool isSync)
    {
        var waiting = new Queue<string>(assetPaths.Select(CommonHelper.StandardizePath));
        var loading = new List<Routine?>();
        while (waiting.Count > 0 || loading.Count > 0)
        {
            while (waiting.Count > 0 && loading.Count < ASSET_MAX_LOADING_COUNT)
            {
                string path = waiting.Dequeue();
                if (GetCacheObj(path) != null)
                    continue;
                IEnumerator read = LoadResourceAsync(path, type: null, bNeedCache: true, notifyData: 0, isSync);
                loading.Add(KxCoroutine.Execute(read));
            }
            yield return null;
            loading.RemoveAll(load => load is null || load.IsDone);
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAssetAllLoadComplete, 0L);
    }

    /// <summary>
    /// A routine that loads an entity's template and passes it to the callback. If the template's bundle isn't open
    /// yet, the callback isn't called. Instead, the entity receives an event when the template is ready, and has to
    /// request it again.
    /// </summary>
    public IEnumerator LoadEntityGameObject(EntityGameObjectLoadData loadData)
    {
        string path = CommonHelper.StandardizePath(loadData.path);
        EngineObject? template = GetCacheObj(path, typeof(Template));
        if (template == null)
        {
            bool isBundleOpen = GetABOfAsset(path) != null;
            if (!isBundleOpen)
            {
                // Opening a bundle can take long, so this case ends here, without the callback. The other routine opens
                // the bundle, reads the template, and raises an event. The entity then requests the template again.
                StartRoutine(LoadResourceAsync(
                    path, typeof(Template), loadData.isNeedCache, loadData.notifyData, loadData.isSync));
                yield break;
            }
            var data = new ResourceAsyncLoadData(
                path, typeof(Template), bNeedCache: true, loadData.notifyData, bIsSubResources: false);
            var read = new AssetRead(this, data);
            yield return read.Run(loadData.isSync);
            template = read.FoundAssets.FirstOrDefault();
        }
        // The second argument is false because the first one is a template, and not an object from the pool.
        loadData.finishedCallback?.Invoke(template, false);
        // This event lets the entity use a substitute for the missing template.
        if (template == null)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnResourceLoadedError, loadData.notifyData, path);
    }

    private IEnumerator ReadAndNotify(ResourceAsyncLoadData data, bool isSync)
    {
        bool hasRequester = data.notifyData != 0;
        if (hasRequester && mIsReadingForRequester)
        {
            // Ignore a request that is already running or waiting, so that it leads to only one event.
            if (data != mReadForRequester && !mResourceAsyncLoadDatas.Contains(data))
                mResourceAsyncLoadDatas.Enqueue(data);
            yield break;
        }
        if (hasRequester)
        {
            mIsReadingForRequester = true;
            mReadForRequester = data;
        }

        var read = new AssetRead(this, data);
        // Run the read as a routine of its own. If it fails or is stopped, this routine still continues.
        yield return StartRoutine(read.Run(isSync));
        // In the meantime, ClearNotifyDatas may have cancelled the event for the requester.
        bool isStillRequested = hasRequester && data == mReadForRequester;
        if (isStillRequested)
            NotifyRequester(data, isLoaded: read.FoundAssets.Length > 0);
    }

    private void NotifyRequester(ResourceAsyncLoadData data, bool isLoaded)
    {
        // The read has ended, so the same request counts as a new one from now on.
        mReadForRequester = default;
        KxEventType result = isLoaded ? KxEventType.OnResourceLoaded : KxEventType.OnResourceLoadedError;
        try
        {
            GlobalContext.eventDispatcher.Execute(result, data.notifyData, data.path);
        }
        finally
        {
            // A handler of the event may have cleared the queue and started another read. The end of that read then
            // starts the next one.
            bool hasOtherReadStarted = mReadForRequester != default;
            if (!hasOtherReadStarted)
                StartNextReadForRequester();
        }
    }

    private void StartNextReadForRequester()
    {
        mIsReadingForRequester = false;
        if (mResourceAsyncLoadDatas.TryDequeue(out ResourceAsyncLoadData next))
            KxCoroutine.Execute(ReadAndNotify(next, isSync: false));
    }

    /// <summary>Reads one asset, or the assets inside it, into the cache.</summary>
    private sealed class AssetRead(ResMgr loader, ResourceAsyncLoadData data)
    {
        /// <summary>What <see cref="Run"/> has read; empty if there is no such asset.</summary>
        public EngineObject[] FoundAssets { get; private set; } = [];

        public IEnumerator Run(bool isSync)
        {
            yield return loader.LoadResourceABAsync(GetABCacheKeyByAssetPath(data.path), isSync);
            Bundle? bundle = loader.GetABOfAsset(data.path);
            if (bundle == null)
                yield break;

            string name = GetAssetFullPathInsideAssetBundle(data.path);
            if (data.bIsSubResources)
                yield return ReadAssetsInside(bundle, name);
            else
                yield return ReadAsset(bundle, name, isSync);
        }

        private IEnumerator ReadAssetsInside(Bundle bundle, string name)
        {
            AssetRequest request = bundle.ReadWithSubAssetsAsync(name, data.type!);
            yield return request;
            FoundAssets = request.All;
            if (data.bNeedCache)
                CacheFoundAssets();
        }

        private IEnumerator ReadAsset(Bundle bundle, string name, bool isSync)
        {
            EngineObject? asset;
            if (isSync)
            {
                asset = bundle.Read(name, data.type);
            }
            else
            {
                AssetRequest request = bundle.ReadAsync(name, data.type);
                yield return request;
                asset = request.Asset;
            }
            if (asset == null)
                yield break;
            FoundAssets = [asset];
            if (data.bNeedCache)
                loader.AddCacheObj(data.path, asset);
        }

        /// <summary>
        /// Caches the assets under the folder that the file lies in. <see cref="LoadSubResources"/> uses other keys,
        /// which begin with the file's path without its extension. Callers can rely on either, so keep the difference.
        /// </summary>
        private void CacheFoundAssets()
        {
            int folderLength = Math.Max(0, data.path.LastIndexOf('/'));
            loader.CacheSubAssets(FoundAssets, data.path[..folderLength]);
        }
    }
}
