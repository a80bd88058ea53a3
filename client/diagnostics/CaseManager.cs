using Engine;
using Kestrun.Test;

namespace Kestrun.Game;

/// <summary>
/// Runs test cases in the game, one at a time. Scripts start them by their class names. The help of the command line
/// lists all cases.
/// </summary>
public sealed class CaseManager : FrameSingleton<CaseManager>
{
    private const string CASE_NAMESPACE = "Kestrun.Test";

    /// <summary>
    /// The number of frames to wait before the case from the command line starts. In this time the entities around the
    /// hero are created, one in each frame.
    /// </summary>
    private const int START_DELAY = 60;

    private static readonly char[] sSpace = ['|'];

    private float mStartTime;
    private int mWaitedFrames;
    private BaseCase? mCurCase;
    private string mClassName = "";

    /// <summary>True if there is a test case with this class name.</summary>
    public static bool HasCase(string className) =>
        typeof(BaseCase).Assembly.GetType($"{CASE_NAMESPACE}.{className}") is { IsAbstract: false } type &&
        type.IsSubclassOf(typeof(BaseCase));

    /// <summary>
    /// Stops the running case and starts another one. If the new case can't start, everything that it has created is
    /// removed.
    /// </summary>
    /// <param name="parameters">The values for the case, separated by "|".</param>
    public void Run(string className, string? parameters)
    {
        Stop(true);
        if (CommonHelper.CreateInstance(className, nameSpace: CASE_NAMESPACE) is not BaseCase next)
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

    /// <param name="force">True to stop the case even if it hasn't finished.</param>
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
        if (GlobalConstant.START_CASE.Length > 0 && IsHeroReady() && ++mWaitedFrames > START_DELAY)
            RunStartCase();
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

    private static bool IsHeroReady()
    {
        SceneManager scene = GlobalContext.sceneManager;
        return scene != null && scene.IsEntityExist(scene.GetHeroID()) && !GlobalContext.flowManager.isRunning;
    }

    private void RunStartCase()
    {
        string[] parts = GlobalConstant.START_CASE.Split(':', 2);
        GlobalConstant.START_CASE = "";
        Run(parts[0], parts.ElementAtOrDefault(1));
    }
}
