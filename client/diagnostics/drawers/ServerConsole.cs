using Engine;

/// <summary>Does nothing. It only exists so that templates that contain this component can be loaded.</summary>
public sealed class ServerConsole : Behaviour;
