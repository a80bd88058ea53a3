using System.Collections;
using Engine;
using Lua;

namespace Kestrun.Game;

/// <content>Loads the scripts and starts them.</content>
public partial class LuaManager
{
    private const string MAIN_ENTRY = "require(\"Main\")";
    /// <summary>The folder that contains the scripts as plain files. It is used if there is no script bundle.</summary>
    private const string LUA_PATH = "/Lua";
    private const string LIBRARY_PREFIX = "lib_";
    private const string INCOMPLETE = "incomplete";

    /// <summary>
    /// The version of the bundle that the cached code comes from, or <see cref="INCOMPLETE"/> if some of the code is
    /// missing.
    /// </summary>
    private static string? mCachedVersion;

    private static Dictionary<string, byte[]> CachedModules => GlobalContext.resMgr.luaCaches;
    private static string? BundleVersion => GlobalContext.verMgr.GetFileVerInfo(ResMgr.LUA_AB_NAME)?.md5;

    /// <summary>
    /// Returns the key under which the code of a script file is cached. For modules in the folder "lib", the key is the
    /// file name alone.
    /// </summary>
    /// <param name="relativePath">The path relative to the scripts' folder, with a leading "/".</param>
    public static string GenLuaKey(string relativePath)
    {
        string key = relativePath.Replace(".lua", "").Replace('/', '_')[1..];
        return key.StartsWith(LIBRARY_PREFIX, StringComparison.Ordinal) ? key.Replace(LIBRARY_PREFIX, "") : key;
    }

    /// <summary>Clears the cached code of all modules. The next start of the scripts reads it again.</summary>
    public static void RemoveLuaCaches()
    {
        CachedModules.Clear();
        mCachedVersion = INCOMPLETE;
    }

    /// <summary>Removes the cached code of one module. The next start of the scripts reads all modules again.</summary>
    public void RemoveLuaCache(string name)
    {
        bool wasCached = CachedModules.Remove(ToCacheKey(name));
        if (wasCached)
            mCachedVersion = INCOMPLETE;
    }

    /// <summary>
    /// Returns the cache key for a module name in a script. The names "ui.login", "ui/login" and "ui_login" have the
    /// same key.
    /// </summary>
    public static string ToCacheKey(string module) => module.Replace('.', '_').Replace('/', '_');

    private void BeginLoading()
    {
        // The next login is faster if it uses the cached code again. After an update the code must be read from the new
        // bundle.
        if (CachedModules.Count > 0 && mCachedVersion == BundleVersion)
        {
            InitEnv();
            return;
        }

        RemoveLuaCaches();
        KxCoroutine.Execute(LoadLua(BundleVersion));
    }

    private IEnumerator LoadLua(string? version)
    {
        ResMgr resMgr = GlobalContext.resMgr;
        yield return resMgr.LoadLuaAB(resMgr.loadABsUId);
        if (resMgr.GetLuaAB().OrNull() is { } bundle)
        {
            try
            {
                foreach (TextAsset module in bundle.ReadAll<TextAsset>())
                    CachedModules[module.Name] = module.Bytes;
            }
            catch (Exception e)
            {
                // This login uses the modules that were read before the error. The next login reads the bundle again.
                LogHelper.Error(e.ToString());
                version = INCOMPLETE;
            }

            resMgr.UnloadLuaAB();
        }
        else
        {
            yield return LoadScriptFiles();
        }

        // The manager may have been destroyed while the scripts were loading.
        if (this == null)
            yield break;
        mCachedVersion = version;
        InitEnv();
    }

    private static IEnumerator LoadScriptFiles()
    {
        string folder = App.DataPath + LUA_PATH;
        var pending = new List<(string Key, WebRequest Request)>();
        foreach (string file in CommonHelper.GetAllFiles(folder, ".lua"))
        {
            WebRequest request = WebRequest.Get(CommonHelper.GetLocalFileWWWURL(folder + file));
            request.Send();
            pending.Add((GenLuaKey(file), request));
        }

        foreach ((string key, WebRequest request) in pending)
        {
            yield return request;
            if (request.Error is null)
                CachedModules[key] = request.Bytes;
            request.Dispose();
        }
    }

    /// <summary>Creates the Lua machine, registers everything that scripts may use, and runs the scripts.</summary>
    private void InitEnv()
    {
        mLuaEnv = new LuaMachine(LogHelper.Error);
        LastFailedEvent = null;
        foreach (Action<LuaMachine> register in BindCustom.GetBindList())
            register(mLuaEnv);
        EngineTypes.Register(mLuaEnv);
        Lua3rdDLL.open(mLuaEnv);
        // This call runs the scripts.
        CompleteCallback();
    }

    /// <summary>Runs the entry module, and then calls the functions that it has registered for the start.</summary>
    private void CompleteCallback()
    {
        mLuaEnv!.ModuleLoaders += Loader;
        LuaWarmUp.PrepareScripts(CachedModules.Values);
        bool isSuccess = mLuaEnv.Run(MAIN_ENTRY);
        IsBroken = !isSuccess;
        // If the scripts stopped with an error, the functions that they had registered by then are still called.
        onStart?.Call();
        onInit?.Call();
        mInitComplete = true;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnLuaInitComplete, 0L);
    }

    private static byte[]? Loader(string module) => CachedModules.GetValueOrDefault(ToCacheKey(module));
}
