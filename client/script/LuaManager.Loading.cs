using System.Collections;
using Engine;
using Lua;

namespace Kestrun.Game;

/// <content>Bringing the scripts into memory, and to life.</content>
public partial class LuaManager
{
    private const string MAIN_ENTRY = "require(\"Main\")";
    /// <summary>Scripts lie here as plain files where there is no script bundle.</summary>
    private const string LUA_PATH = "/Lua";
    private const string LIBRARY_PREFIX = "lib_";
    private const string INCOMPLETE = "incomplete";

    /// <summary>Of the bundle that the cached code came from, once all of it is there.</summary>
    private static string? mChunksVersion;

    private static Dictionary<string, byte[]> Chunks => GlobalContext.resMgr.luaCaches;
    private static string? BundleVersion => GlobalContext.verMgr.GetFileVerInfo(ResMgr.LUA_AB_NAME)?.md5;

    /// <summary>
    /// The name under which the module in a file is kept. Those of the folder "lib" are known by their own name alone.
    /// </summary>
    /// <param name="relativePath">From the scripts' folder on, with a leading "/".</param>
    public static string GenLuaKey(string relativePath)
    {
        string key = relativePath.Replace(".lua", "").Replace('/', '_')[1..];
        return key.StartsWith(LIBRARY_PREFIX, StringComparison.Ordinal) ? key.Replace(LIBRARY_PREFIX, "") : key;
    }

    /// <summary>Forgets all modules' code: the next start of the scripts reads it anew.</summary>
    public static void RemoveLuaCaches()
    {
        Chunks.Clear();
        mChunksVersion = INCOMPLETE;
    }

    /// <summary>Forgets a module's code. The next start of the scripts reads all of it anew.</summary>
    public void RemoveLuaCache(string name)
    {
        if (Chunks.Remove(ToKey(name)))
            mChunksVersion = INCOMPLETE;
    }

    /// <summary>The key of a module that scripts require, whether they write "ui.login", "ui/login" or "ui_login".</summary>
    public static string ToKey(string module) => module.Replace('.', '_').Replace('/', '_');

    private void BeginLoading()
    {
        // The code outlives the host, so that another login is quick; but not an update.
        if (Chunks.Count > 0 && mChunksVersion == BundleVersion)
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
                    Chunks[module.Name] = module.Bytes;
            }
            catch (Exception e)
            {
                // This login makes do with what was read; the next one reads the bundle again.
                LogHelper.Error(e.ToString());
                version = INCOMPLETE;
            }

            resMgr.UnloadLuaAB();
        }
        else
            yield return LoadFiles();

        // The host may have ended while it waited.
        if (this == null)
            yield break;
        mChunksVersion = version;
        InitEnv();
    }

    private static IEnumerator LoadFiles()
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
                Chunks[key] = request.Bytes;
            request.Dispose();
        }
    }

    /// <summary>Starts the machine with all that scripts may use, then the scripts.</summary>
    private void InitEnv()
    {
        mLuaEnv = new LuaMachine(LogHelper.Error);
        BrokenEvent = null;
        foreach (Action<LuaMachine> register in BindCustom.GetBindList())
            register(mLuaEnv);
        EngineTypes.Register(mLuaEnv);
        Lua3rdDLL.open(mLuaEnv);
        CompleteCallback();
    }

    private void CompleteCallback()
    {
        mLuaEnv!.Loaders += Loader;
        LuaWarmUp.Prepare(Chunks.Values);
        IsBroken = !mLuaEnv.Run(MAIN_ENTRY);
        onStart?.Call();
        onInit?.Call();
        mInitComplete = true;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnLuaInitComplete, 0L);
    }

    private static byte[]? Loader(string module) => Chunks.GetValueOrDefault(ToKey(module));
}
