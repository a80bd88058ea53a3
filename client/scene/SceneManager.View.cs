using System.Numerics;
using Engine;

namespace Kestrun.Game;

/// <content>What the player sees and hears of the scene, and what he touches.</content>
public sealed partial class SceneManager
{
    private SpriteMgr? mSpriteMgr;
    private SceneMgr? mSceneMgr;
    private LightMgr? mLightMgr;
    private TouchMgr? mTouchMgr;

    /// <summary>Reads which things the scene brings in while the hero walks.</summary>
    public void LoadSceneConfig() => mSpriteMgr?.LoadSceneConfig(GetSceneData().sceneName ?? "");

    /// <summary>From where the player looks, and how far. Null and 0 leave things as they are.</summary>
    public void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange) =>
        mSpriteMgr?.SetChunkLoadParams(cameraTransform, viewDist, loadRange);

    /// <summary>What the scene brings in while the hero walks stands around him.</summary>
    public bool IsComplete() => mSpriteMgr?.isComplete ?? false;

    /// <summary>What stands before these fades as it does before the hero.</summary>
    public void KeepInSight(long[] ids) => mSceneMgr?.others = ids;

    public void AddHeroPointLight(SceneObject? hero) => mLightMgr?.AddHeroPointLight(hero);

    /// <summary>As if the player had tapped there, in pixels.</summary>
    public void TouchScene(Vector3 place) => mTouchMgr?.TouchScene(place.AsVector2());

    /// <summary>All who are at a place of the screen, in pixels, the nearest first, but for the hero.</summary>
    public long[] GetEntitiesAt(Vector2 place) => mTouchMgr?.FindAll(place) ?? [];

    /// <summary>Nobody can be tapped until it is undone.</summary>
    public void TouchLock(bool isLocked) => mTouchMgr?.SetLock(isLocked);

    /// <summary>The player wants to hear what happens.</summary>
    public bool GetAudioOpenState() => mAudioMgr?.GetAudioOpenState() ?? false;

    /// <summary>No device is asked how it is held.</summary>
    public bool GetGyroVector() => false;
}
