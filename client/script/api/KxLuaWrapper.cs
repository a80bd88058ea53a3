using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// What scripts can do in the world: with entities, the hero, the camera and sounds. If an entity no longer exists or
/// has the wrong type, a function does nothing and returns 0, false or an empty value.
/// </summary>
[Given]
public static partial class KxLuaWrapper
{
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();
}
