using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// What scripts can do in the world: with entities, the hero, the camera and sounds. If there is no entity with the
/// given ID, or if it has the wrong type, the functions do nothing and return 0, false or an empty value.
/// </summary>
[Given]
public static partial class KxLuaWrapper
{
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();
}
