using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A bullet of the player's own hero.</summary>
public sealed class HeroBulletEntity(SceneManager scene) : BulletEntity(scene);
