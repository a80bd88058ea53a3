using Engine;

/// <summary>Does nothing. Objects that carry one load all the same.</summary>
public sealed class ServerConsole : Behaviour;
