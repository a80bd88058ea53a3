using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// What scripts can do in the world: with entities, the hero, the camera and the sounds. Whoever is asked for may have gone
/// by then, or be of another kind; then nothing happens, and the answer is 0, false or empty.
/// </summary>
[Given]
public static partial class KxLuaWrapper
{
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();
}
