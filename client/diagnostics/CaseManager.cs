namespace Kestrun.Game;

/// <summary>Runs the test cases that scripts start in the game.</summary>
public sealed class CaseManager : FrameSingleton<CaseManager>;
