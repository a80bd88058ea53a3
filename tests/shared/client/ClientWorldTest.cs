using System.Globalization;

namespace Kestrun.Tests;

/// <summary>
/// The base of client tests that need the engine's world. Before and after each test, it resets what the client keeps in static members.
/// </summary>
public abstract class WorldTest : Engine.Tests.WorldTest
{
    /// <summary>The seed of all random numbers: the same in each run, unless the environment variable KESTRUN_SEED is set.</summary>
    protected static readonly int SEED = GetIntFromEnvironment("KESTRUN_SEED", defaultValue: 1);

    protected WorldTest()
    {
        Statics.Reset();
        RandomHelper.globalRandom = new Random(SEED);
        GlobalConstant.IS_SHOW_LOG = true;
        GlobalContext.isMobilePlatform = false;
    }

    /// <summary>Reads an environment variable with which a developer changes or prolongs a test.</summary>
    protected static int GetIntFromEnvironment(string name, int defaultValue) =>
        Environment.GetEnvironmentVariable(name) is { } text ? int.Parse(text, CultureInfo.InvariantCulture) : defaultValue;

    /// <summary>Returns how often exactly this error was logged. After that, the test expects errors, so none of them fails it.</summary>
    protected int CountErrors(string text) => Errors.Count(error => error == text);

    public override void Dispose()
    {
        if (GlobalContext.currContextType != GlobalContext.ContextType.None)
            GlobalContext.Clean();
        StreamDataMananger.Instance.ClearData();
        base.Dispose();
        Statics.Reset();
    }
}
