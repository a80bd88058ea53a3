namespace Kestrun.Server;

/// <summary>Events that the client leaves to its scripts: "lib/server.lua" has the same numbers.</summary>
public enum ScriptEvent
{
    Said = 201,
    Got = 202,
    Risen = 203,
    Stolen = 218,
    WonBack = 219,
}
