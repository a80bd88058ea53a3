using System.Numerics;
using Engine;

namespace Kestrun.Game;

/// <content>The parts of the scene that the player sees, hears and touches.</content>
public sealed partial class SceneManager
{
    private SpriteMgr? mSpriteMgr;
    private SceneMgr? mSceneMgr;
    private LightMgr? mLightMgr;
    private TouchMgr? mTouchMgr;

    /// <summary>Loads the list of objects that the scene creates while the hero moves.</summary>
    public void LoadSceneConfig() => mSpriteMgr?.LoadSceneConfig(GetSceneData().sceneName ?? "");

    /// <summary>Sets around which point the scene's objects are created. Null or 0 leaves a value unchanged.</summary>
    /// <param name="viewDist">Metres from the camera to this point.</param>
    /// <param name="loadRange">The number of chunks (squares of the ground) to load on each side of this point.</param>
    public void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange) =>
        mSpriteMgr?.SetChunkLoadParams(cameraTransform, viewDist, loadRange);

    /// <summary>True if all objects near the hero have been created.</summary>
    public bool IsComplete() => mSpriteMgr?.isComplete ?? false;

    /// <summary>
    /// Keeps entities visible: obstacles in front of them become transparent, as they do in front of the hero.
    /// </summary>
    public void KeepInSight(long[] ids) => mSceneMgr?.otherTargets = ids;

    public void AddHeroPointLight(SceneObject? hero) => mLightMgr?.AddHeroPointLight(hero);

    /// <summary>Selects the entity or the ground at a position of the screen, as if the player had tapped there.</summary>
    /// <param name="pixel">The position in pixels.</param>
    public void TouchScene(Vector3 pixel) => mTouchMgr?.TouchScene(pixel.AsVector2());

    /// <summary>Returns the IDs of all entities at a position of the screen except the hero, the nearest first.</summary>
    /// <param name="pixel">The position in pixels.</param>
    public long[] GetEntitiesAt(Vector2 pixel) => mTouchMgr?.GetEntitiesAt(pixel) ?? [];

    /// <summary>Prevents or allows taps on entities and on the ground.</summary>
    public void TouchLock(bool isLocked) => mTouchMgr?.SetLock(isLocked);

    /// <summary>True if the player has turned sounds on.</summary>
    public bool GetAudioOpenState() => mAudioMgr?.GetAudioOpenState() ?? false;

    /// <summary>Always false, because the client doesn't use the device's gyroscope.</summary>
    public bool GetGyroVector() => false;
}
