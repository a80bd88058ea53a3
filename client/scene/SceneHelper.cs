using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>What a map forbids.</summary>
public static class KxBanType
{
    public const int NoMount = 1;
    public const int NoRun = 2;
}

/// <summary>
/// Short questions about the open scene, for scripts, trials and effects. Whoever was given a scene asks that one.
/// </summary>
public static partial class SceneHelper
{
    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();
    private static PerformManager Governor => GlobalContext.performManager;

    [Given] public static bool IsOldAysnMode() => Scene is { oldAsynMode: true };
    [Given] public static bool IsSingleYH() => Scene is { } scene && scene.IsSingleYH();
    public static bool IsComplete() => Scene is { } scene && scene.IsComplete();
    [Given] public static bool IsLowState() => Governor.IsLowFps();
    [Given] public static bool CanShowEffect() => Scene is { } scene && scene.CanShowEffect();
    [Given] public static bool GetAudioOpenState() => Scene is { } scene && scene.GetAudioOpenState();
    public static bool CanShowPlayerEffect() => Governor.CanShowPlayerEffect();
    public static bool CanShowPet() => Governor.CanShowPet();
    public static bool IsHero(long id) => Scene is { } scene && scene.IsHero(id);
    [Given] public static bool IsHeroAbout(long id) => Scene is { } scene && scene.IsHeroAbout(id);
    public static bool IsHeroPet(long id, EntityData? data) => Scene is { } scene && scene.IsHeroPet(id, data);
    public static bool IsHeroTeamMember(long id) => Scene is { } scene && scene.IsHeroTeamMember(id);
    public static HeroData? GetHeroData() => Scene?.GetHeroData();
    [Given] public static void CalcAroundList(PosData center, float radius) => Scene?.CalcAroundList(center, radius);
    [Given] public static int GetHeroLvl(int defaultLevel) => Scene?.GetHeroLvl(defaultLevel) ?? defaultLevel;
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

    /// <param name="banType">One of <see cref="KxBanType"/>.</param>
    public static bool IsBanInScene(int banType)
    {
        MapConfig? map = ConfigHelper.GetMap(GlobalContext.loginManager.playerInfo.mapId);
        return map?.notAllowOper?.Contains(banType) ?? false;
    }
}
