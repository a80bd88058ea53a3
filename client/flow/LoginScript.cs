namespace Kestrun;

/// <summary>Part of the login scene. It raises the event at which the scripts open the login window.</summary>
public sealed class LoginScript : ScriptBehaviour
{
    protected override void OnStart() => GlobalContext.eventDispatcher.Execute(KxEventType.OnLoginWindow, []);
}
