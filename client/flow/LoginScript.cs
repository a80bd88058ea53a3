namespace Kestrun;

/// <summary>Stands in the login scene and has the scripts open the login window.</summary>
public sealed class LoginScript : ScriptBehaviour
{
    protected override void OnStart() => GlobalContext.eventDispatcher.Execute(KxEventType.OnLoginWindow, []);
}
