namespace Kestrun.Game;

/// <summary>Runs the test cases that scripts start in the game.</summary>
public sealed class CaseManager : FrameSingleton<CaseManager>
{
    /// <summary>There are no cases yet.</summary>
    public void Run(string className, string parameters) => LogHelper.Error($"there is no test case {className}");

    public void Stop(bool force) { }
}
