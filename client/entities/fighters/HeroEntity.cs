using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>The player's own hero.</summary>
public sealed class HeroEntity(SceneManager scene) : PlayerEntity(scene)
{
    /// <summary>Always, so that he never rests.</summary>
    public override bool inView { get => true; set { } }
}
