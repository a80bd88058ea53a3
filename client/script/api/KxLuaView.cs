using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Notifies the scripts when the object of a window is created, enabled, disabled or destroyed.</summary>
public sealed class KxLuaView : Behaviour
{
    protected override void OnCreated() => NotifyScripts(KxEventType.OnViewAwake);
    protected override void OnEnabled() => NotifyScripts(KxEventType.OnViewEnable);
    protected override void OnDisabled() => NotifyScripts(KxEventType.OnViewDisable);
    protected override void OnDestroyed() => NotifyScripts(KxEventType.OnViewDestroy);

    /// <summary>Sends an event only to the scripts, not to the client's own handlers.</summary>
    private void NotifyScripts(KxEventType id)
    {
        LuaManager host = GlobalContext.luaManager;
        if (host != null)
            host.DoEvent(id, SceneObject);
    }
}
