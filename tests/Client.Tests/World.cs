namespace Kestrun.Tests;

/// <summary>
/// The base of client tests that need the engine's world: the engine's own one, in which what the client keeps for the
/// whole process belongs put back too.
/// </summary>
public abstract class WorldTest : Engine.Tests.WorldTest
{
    /// <summary>How often an error was logged. A test that asks expects errors.</summary>
    protected int CountErrors(string text) => Errors.Count(error => error == text);
}
