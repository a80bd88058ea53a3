using System.Globalization;

namespace Kestrun.Tests;

/// <summary>
/// The base of client tests that need the engine's world: the engine's own one, in which what the client keeps for the
/// whole process belongs put back too.
/// </summary>
public abstract class WorldTest : Engine.Tests.WorldTest
{
    /// <summary>Of what chance decides, which is the same each time. KESTRUN_SEED in the environment has it decide otherwise.</summary>
    protected static readonly int SEED = FromEnvironment("KESTRUN_SEED", 1);

    protected WorldTest()
    {
        Statics.Reset();
        RandomHelper.globalRandom = new Random(SEED);
        GlobalConstant.IS_SHOW_LOG = true;
        GlobalContext.isMobilePlatform = false;
    }

    /// <summary>What the environment says of a test that can be longer, or another one.</summary>
    protected static int FromEnvironment(string name, int usual) =>
        Environment.GetEnvironmentVariable(name) is { } text ? int.Parse(text, CultureInfo.InvariantCulture) : usual;

    /// <summary>How often an error was logged. A test that asks expects errors.</summary>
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
