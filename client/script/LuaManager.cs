namespace Kestrun.Game;

/// <summary>The script host: passes on to the scripts what happens in the client.</summary>
public sealed class LuaManager : FrameSingleton<LuaManager>
{
    /// <summary>Tells the scripts that the game has begun.</summary>
    public void DoGame() { }

    public void DoEvent(KxEventType id, long a1) { }
    public void DoEvent(KxEventType id, long a1, bool a2) { }
    public void DoEvent(KxEventType id, long a1, int a2) { }
    public void DoEvent(KxEventType id, long a1, long a2, int a3) { }
    public void DoEvent(KxEventType id, long a1, long a2, int a3, int a4) { }
    public void DoEvent(KxEventType id, object?[] args) { }
}
