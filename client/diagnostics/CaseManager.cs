using Engine;
using Kestrun.Test;

namespace Kestrun.Game;

/// <summary>
/// Runs test cases in the game, one at a time, which scripts start by their class's name. Every case has its line in the
/// command line's help.
/// </summary>
public sealed class CaseManager : FrameSingleton<CaseManager>
{
    private const string CASES = "Kestrun.Test";

    /// <summary>
    /// Frames before the command line's case begins: those who stand around the hero come one in each, however long it takes.
    /// </summary>
    private const int PAUSE = 60;

    private static readonly char[] sSpace = ['|'];

    private float mStartTime;
    private int mPause;
    private BaseCase? mCurCase;
    private string mClassName = "";

    /// <summary>There is a case of this name.</summary>
    public static bool Has(string className) =>
        typeof(BaseCase).Assembly.GetType($"{CASES}.{className}") is { IsAbstract: false } type &&
        type.IsSubclassOf(typeof(BaseCase));

    /// <summary>Ends the case that runs, then begins another one. One that can't begin leaves nothing behind.</summary>
    /// <param name="parameters">Values with a "|" between them.</param>
    public void Run(string className, string? parameters)
    {
        Stop(true);
        if (CommonHelper.CreateInstance(className, nameSpace: CASES) is not BaseCase next)
        {
            LogHelper.Error($"CaseManager: {className} class can't find !");
            return;
        }
        mClassName = className;
        LogHelper.Info($"CaseManager: {className} case is Enter");
        try
        {
            next.Enter((parameters ?? "").Split(sSpace));
            mCurCase = next;
            mStartTime = (float)Time.RealNow;
        }
        catch (Exception e)
        {
            LogHelper.Error($"CaseManager: {className} can't begin with \"{parameters}\": {e.Message}");
            next.Exit();
        }
    }

    /// <param name="force">Also a case that hasn't finished.</param>
    public void Stop(bool force)
    {
        if (mCurCase is not { } ended || !force && !ended.CanQuit())
            return;
        mCurCase = null;
        ended.Exit();
        LogHelper.Info(FormattableString.Invariant(
            $"CaseManager:  {mClassName}  is Compelte,use {(float)Time.RealNow - mStartTime} seconds"));
    }

    public override void Loop()
    {
        if (GlobalConstant.START_CASE.Length > 0 && IsHeroThere() && ++mPause > PAUSE)
            RunFirst();
        if (mCurCase is null)
            return;
        mCurCase.Update();
        Stop(false);
    }

    public override void DoClean() => Stop(true);

    public override void DoChangeBefore()
    {
        if (mCurCase is { destoryChangeScene: true })
            Stop(true);
    }

    public override void DoChangeAfter() => mCurCase?.AfterChangeScene();

    private static bool IsHeroThere()
    {
        SceneManager scene = GlobalContext.sceneManager;
        return scene != null && scene.IsEntityExist(scene.GetHeroID()) && !GlobalContext.flowManager.isRunning;
    }

    private void RunFirst()
    {
        string[] parts = GlobalConstant.START_CASE.Split(':', 2);
        GlobalConstant.START_CASE = "";
        Run(parts[0], parts.ElementAtOrDefault(1));
    }
}
