namespace Kestrun;

/// <summary>Stands in the scene of the roles and has the scripts open their window.</summary>
public sealed class RoleScript : ScriptBehaviour
{
    protected override void OnStart() => GlobalContext.eventDispatcher.Execute(KxEventType.OnRoleWindow, []);
}
