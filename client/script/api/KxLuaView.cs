using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Tells the scripts when the window that it stands on comes, goes, or is switched on and off.</summary>
public sealed class KxLuaView : Behaviour
{
    protected override void OnCreated() => Tell(KxEventType.OnViewAwake);
    protected override void OnEnabled() => Tell(KxEventType.OnViewEnable);
    protected override void OnDisabled() => Tell(KxEventType.OnViewDisable);
    protected override void OnDestroyed() => Tell(KxEventType.OnViewDestroy);

    /// <summary>Only the scripts hear of it, not the client's own handlers.</summary>
    private void Tell(KxEventType id)
    {
        LuaManager host = GlobalContext.luaManager;
        if (host != null)
            host.DoEvent(id, SceneObject);
    }
}
