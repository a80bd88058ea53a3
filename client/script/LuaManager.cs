using Lua;

namespace Kestrun.Game;

/// <summary>
/// Runs the scripts. It creates the Lua machine for the game's rules and windows, and notifies the scripts of what
/// happens in the client. Scripts register their functions with <see cref="KxLuaCore"/>. A notification without a
/// registered function is ignored.
/// </summary>
public sealed partial class LuaManager : FrameSingleton<LuaManager>
{
    internal LuaFunction? onStart;
    internal LuaFunction? onGame;
    internal LuaFunction? onInit;
    internal LuaFunction? onUninit;
    internal LuaFunction? onLogin;
    internal LuaFunction? onLogout;
    internal LuaFunction? onChangeBefore;
    internal LuaFunction? onChangeAfter;
    internal LuaFunction? onDaily;
    internal LuaFunction? onLoop;
    internal LuaFunction? onPause;
    internal LuaFunction? onClear;
    internal LuaFunction? onQuit;
    internal LuaFunction? onProto;
    internal LuaFunction? onPush;
    internal LuaFunction? onEvent;
    internal LuaFunction? onData;

    /// <summary>Null while no scripts are running.</summary>
    private LuaMachine? mLuaEnv;
    private bool mInitComplete;

    /// <summary>True if the entry module has run and the scripts have been started.</summary>
    public bool IsComplete => mInitComplete;

    /// <summary>
    /// True if the entry module stopped with an error. Functions that it hadn't registered by then are never called.
    /// </summary>
    public bool IsBroken { get; private set; }

    /// <summary>
    /// The last event whose handler in the scripts stopped with an error, or null if there was none. Errors are only
    /// noticed for events that pass their arguments as an array.
    /// </summary>
    public KxEventType? LastFailedEvent { get; private set; }

    /// <summary>The Lua machine, for measurements. Null while no scripts are running.</summary>
    public LuaMachine? Machine => mLuaEnv;

    public override void Init()
    {
        base.Init();
        mInitComplete = false;
        BeginLoading();
    }

    public override void Loop()
    {
        ProfileHelper.BeginSample("LuaManager.Loop", ProfileHelper.profileLuaManager);
        onLoop?.Call();
        ProfileHelper.EndSample();
        mLuaEnv?.Update();
    }

    public override void DoClean() => onClear?.Call();
    public override void DoLogin() => onLogin?.Call();
    public override void DoLogout() => onLogout?.Call();
    public override void DoDaily() => onDaily?.Call();
    public override void DoChangeAfter() => onChangeAfter?.Call();

    public override void DoChangeBefore()
    {
        onChangeBefore?.Call();
        // The scripts' unused objects are small, but they can keep large meshes of the old scene in memory.
        mLuaEnv?.CollectGarbage();
    }

    public override void DoPauseLoop(bool bFlag)
    {
        base.DoPauseLoop(bFlag);
        onPause?.Call(bFlag);
    }

    /// <summary>Notifies the scripts that the game has begun.</summary>
    public void DoGame() => onGame?.Call();

    public void DoQuit() => onQuit?.Call();

    /// <summary>Creates an empty Lua table. Returns null while no scripts are running.</summary>
    public LuaTable? CreateTable() => mLuaEnv?.CreateTable();

    public override void Uninit()
    {
        base.Uninit();
        onUninit?.Call();
        onStart = onGame = onInit = onUninit = onLogin = onLogout = onChangeBefore = onChangeAfter = onDaily = null;
        onLoop = onPause = onClear = onQuit = onProto = onPush = onEvent = onData = null;
        mGetOnDataTable = null;
        mHasTable = false;
        if (mLuaEnv is null)
            return;
        mLuaEnv.ModuleLoaders -= Loader;
        mLuaEnv.Close();
        mLuaEnv = null;
    }
}
