using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Somebody's looks, for a window, which puts the model where it wants it.</summary>
public sealed class OutlookEntity(SceneManager scene) : BaseEntity(scene)
{
    public SceneObject? modelObject => mModel.modelObject;

    protected override void InitComponent() =>
        AddComponents(new KxListener(), new KxAnimation(), new KxEffect(), new PlayerModel(), new KxMaterial());

    protected override void GenEntityConfig() { }
    protected override void UpdateShadow() { }
}
