namespace Kestrun;

/// <summary>
/// Part of the scene with the player's roles. It raises the event at which the scripts open the role window.
/// </summary>
public sealed class RoleScript : ScriptBehaviour
{
    protected override void OnStart() => GlobalContext.eventDispatcher.Execute(KxEventType.OnRoleWindow, []);
}
