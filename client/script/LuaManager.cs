using Lua;

namespace Kestrun.Game;

/// <summary>
/// The script host. It brings up the Lua machine in which the game's rules and windows run, and passes on to the
/// scripts what happens in the client. They hear of it through functions that they register with <see
/// cref="KxLuaCore"/>; what nobody has registered for is passed over.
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

    /// <summary>There is one exactly while scripts can run.</summary>
    private LuaMachine? mLuaEnv;
    private bool mInitComplete;

    /// <summary>The entry module has run, and the scripts have been told that they may start.</summary>
    public bool IsComplete => mInitComplete;

    /// <summary>The entry module broke off, so the scripts hear of nothing.</summary>
    public bool IsBroken { get; private set; }

    /// <summary>The last event at which the scripts' own handler broke off, since they began.</summary>
    public KxEventType? BrokenEvent { get; private set; }

    /// <summary>The scripts' machine, for measurements; null while they can't run.</summary>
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
        mLuaEnv?.Tick();
    }

    public override void DoClean() => onClear?.Call();
    public override void DoLogin() => onLogin?.Call();
    public override void DoLogout() => onLogout?.Call();
    public override void DoDaily() => onDaily?.Call();
    public override void DoChangeAfter() => onChangeAfter?.Call();

    public override void DoChangeBefore()
    {
        onChangeBefore?.Call();
        // The scripts' garbage is small, but holds meshes of the old scene.
        mLuaEnv?.Collect();
    }

    public override void DoPauseLoop(bool bFlag)
    {
        base.DoPauseLoop(bFlag);
        onPause?.Call(bFlag);
    }

    /// <summary>Tells the scripts that the game has begun.</summary>
    public void DoGame() => onGame?.Call();

    public void DoQuit() => onQuit?.Call();

    /// <summary>A new empty table of the scripts; null while they can't run.</summary>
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
        mLuaEnv.Loaders -= Loader;
        mLuaEnv.Close();
        mLuaEnv = null;
    }
}
