/*
 * Gives static callers answers about whichever scene is open, by passing each question on to the
 * SceneManager or the PerformManager. Both are looked up in GlobalContext again at every call, so
 * no reference to a closed scene is kept here. Without a scene, the yes-or-no questions that go to
 * it answer false, lookups give null and CalcAroundList does nothing. IsBanInScene reads the map's
 * configuration instead and needs no scene.
 */
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Actions that a map can forbid.</summary>
public static class KxBanType
{
    /// <summary>
    /// These numbers are compared with the entries of notAllowOper in the map's configuration, so a
    /// change here must be matched there.
    /// </summary>
    public const int NoMount = 1;
    public const int NoRun = 2;
}

/// <summary>
/// Simple queries about the open scene, for scripts, test cases and effects. Code that has a reference to its scene uses
/// that scene instead.
/// </summary>
public static partial class SceneHelper
{
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();
    private static PerformManager Performance => GlobalContext.performManager;

    [Given] public static bool IsOldAysnMode() => Scene is { oldAsynMode: true };
    [Given] public static bool IsSingleYH() => Scene is { } scene && scene.IsSingleYH();
    public static bool IsComplete() => Scene is { } scene && scene.IsComplete();
    [Given] public static bool IsLowState() => Performance.IsLowFps();
    [Given] public static bool CanShowEffect() => Scene is { } scene && scene.CanShowEffect();
    [Given] public static bool GetAudioOpenState() => Scene is { } scene && scene.GetAudioOpenState();
    public static bool CanShowPlayerEffect() => Performance.CanShowPlayerEffect();
    public static bool CanShowPet() => Performance.CanShowPet();
    public static bool IsHero(long id) => Scene is { } scene && scene.IsHero(id);
    [Given] public static bool IsHeroAbout(long id) => Scene is { } scene && scene.IsHeroAbout(id);
    public static bool IsHeroPet(long id, EntityData? data) => Scene is { } scene && scene.IsHeroPet(id, data);
    public static bool IsHeroTeamMember(long id) => Scene is { } scene && scene.IsHeroTeamMember(id);
    public static HeroData? GetHeroData() => Scene?.GetHeroData();
    [Given] public static void CalcAroundList(PosData center, float radius) => Scene?.CalcAroundList(center, radius);
    /// <summary>
    /// The default goes to the scene as an argument and is also the result when no scene is open.
    /// </summary>
    [Given] public static int GetHeroLvl(int defaultLevel) => Scene?.GetHeroLvl(defaultLevel) ?? defaultLevel;
    /// <summary>
    /// Empty if there is no scene, no hero or no name yet, so callers needn't check for null.
    /// </summary>
    [Given] public static string GetHeroName() => GetHeroData()?.coreData.nickName ?? "";
    public static EntityData? GetEntityData(long id) => Scene?.GetEntityData(id);
    public static T? GetObjectById<T>(long id) where T : class => Scene?.GetObjectById<T>(id);
    [Given] public static int GetServerLevel() => Scene?.serverLevel ?? 0;

    [Given]
    public static bool IsEntityVisible(long id, bool checkHide) =>
        Scene is { } scene && scene.IsEntityVisible(id, checkHide);

    [Given]
    public static bool IsPreventWorldBossSceneAttack(FightData? target) =>
        Scene is { } scene && scene.IsPreventWorldBossSceneAttack(target);

    /// <param name="banType">The action: one of <see cref="KxBanType"/>.</param>
    public static bool IsBanInScene(int banType)
    {
        MapConfig? map = ConfigHelper.GetMap(GlobalContext.loginManager.playerInfo.mapId);
        // A map that isn't found or has no list forbids nothing. With a list of only 1, NoMount
        // gives true and NoRun gives false.
        return map?.notAllowOper?.Contains(banType) ?? false;
    }
}
