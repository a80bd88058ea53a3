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

    /// <summary>The character between two parameters.</summary>
    private static readonly char[] sSpace = ['|'];

    private float mStartTime;
    private int mWaitedFrames;
    private BaseCase? mCurCase;
    private string mClassName = "";

    /// <summary>True if there is a test case with this class name.</summary>
    public static bool HasCase(string className)
    {
        Type? type = typeof(BaseCase).Assembly.GetType($"{CASE_NAMESPACE}.{className}");
        return type is not null && !type.IsAbstract && type.IsSubclassOf(typeof(BaseCase));
    }

    /// <summary>
    /// Stops the running case and starts another one. If the new case can't start, everything that it has created is
    /// removed.
    /// </summary>
    /// <param name="parameters">The values for the case, separated by "|".</param>
    public void Run(string className, string? parameters)
    {
        Stop(force: true);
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
        BaseCase? stoppedCase = mCurCase;
        if (stoppedCase is null)
            return;
        if (!force && !stoppedCase.CanQuit())
            return;
        mCurCase = null;
        stoppedCase.Exit();
        LogHelper.Info(FormattableString.Invariant(
            $"CaseManager:  {mClassName}  is Compelte,use {(float)Time.RealNow - mStartTime} seconds"));
    }

    public override void Loop()
    {
        if (GlobalConstant.START_CASE.Length > 0 && IsHeroReady())
        {
            mWaitedFrames++;
            if (mWaitedFrames > START_DELAY)
                RunStartCase();
        }
        if (mCurCase is null)
            return;
        mCurCase.Update();
        // Without force, this stops the case only if it has finished.
        Stop(force: false);
    }

    public override void DoClean() => Stop(force: true);

    public override void DoChangeBefore()
    {
        if (mCurCase is { destoryChangeScene: true })
            Stop(force: true);
    }

    public override void DoChangeAfter() => mCurCase?.AfterChangeScene();

    private static bool IsHeroReady()
    {
        SceneManager scene = GlobalContext.sceneManager;
        return scene != null && scene.IsEntityExist(scene.GetHeroID()) && !GlobalContext.flowManager.isRunning;
    }

    /// <summary>Starts the case from the command line, which has the format "class name:parameters".</summary>
    private void RunStartCase()
    {
        string[] parts = GlobalConstant.START_CASE.Split(':', 2);
        GlobalConstant.START_CASE = "";
        Run(parts[0], parts.ElementAtOrDefault(1));
    }
}
