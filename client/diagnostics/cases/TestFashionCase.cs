using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Creates a row of players next to the hero, one of each profession, who walk back and forth and ride mounts.
/// Parameters: any integer (it has no effect), 1 to include the variants of mounts, the model ID of the mount (0 to use
/// all mounts one after the other), and the highest model ID if all mounts are used.
/// </summary>
public sealed class TestFashionCase : CrowdCase
{
    private const int MOUNT_MODEL_ID = 70000, IDS_PER_MOUNT = 10;
    private const int SHOWN_PLAYERS = 200;
    private const int PROFESSIONS = 5;
    /// <summary>The number of frames between two walks, and between two changes of the mount.</summary>
    private const int WALK_INTERVAL = 60, MOUNT_INTERVAL = 180;
    private const float STEP_LENGTH = 2;

    private readonly List<int> mMountList = [];
    private bool isMoveBack;
    private int mountIndex;

    public override void Enter(string[] param)
    {
        ParseInt(param, 0);
        bool isStyle = ParseInt(param, 1) == 1;
        int mount = ParseInt(param, 2), last = ParseInt(param, 3);
        if (mount > 0)
        {
            if (HasModel(mount))
                mMountList.Add(mount);
            else
                LogHelper.Error($"{mount} not in config");
        }
        else
        {
            mMountList.AddRange(ConfigHelper.GetConfigs(ResourceDefine.ModelCfg).OfType<ModelConfig>()
                .Select(row => row.modelId)
                .Where(id => id >= MOUNT_MODEL_ID && id <= last && (isStyle || id % IDS_PER_MOUNT == 0)).Order());
        }
        LogHelper.Info($"{mMountList.Count} mounts");
        base.Enter(param);
    }

    protected override void PrepareHero(HeroData hero)
    {
        JoinGang(hero, 1);
        SetHealth(hero, 100_000_000);
    }

    protected override void StepCreateEntity()
    {
        GlobalConstant.MAX_PLAYER = SHOWN_PLAYERS;
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, SHOWN_PLAYERS);
        for (int profession = 1; profession <= PROFESSIONS; profession++)
        {
            LogHelper.Info($"{profession} prof 1 players");
            Vector3 position = mHeroData.coreData.position + new Vector3(6, 0, (PROFESSIONS - profession) * STEP_LENGTH);
            if (SimulatedPlayers.CreatePlayer(profession, position, Quaternion.Identity, GetRandomClothes(profession)) is not { } player)
                continue;
            JoinGang(player, RandomHelper.RandomInt(3, 1));
            entityList.Add(player.id);
        }
        ENTITY_COUNT = mCount = entityList.Count;
    }

    protected override void StepWaitSeconds()
    {
        waitCount++;
        if (waitCount % MOUNT_INTERVAL == 0)
            MountAll();
        else if (waitCount % WALK_INTERVAL == 0)
            MoveAll();
    }

    private void MoveAll()
    {
        float away = isMoveBack ? -STEP_LENGTH : STEP_LENGTH;
        foreach (long id in mAddList)
        {
            if (Scene.GetEntityData(id) is FightData { stateData.state: not (State.RUN or State.SKILL) } fighter)
            {
                Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(
                    fighter.coreData.distData.bornPos + new Vector3(away, 0, away), false, false);
            }
        }
        isMoveBack = !isMoveBack;
    }

    /// <summary>Puts all players on the next mount of the list.</summary>
    private void MountAll()
    {
        if (mMountList.Count == 0)
            return;
        foreach (long id in mAddList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                return;
            fighter.outlook.rideModelId = mMountList[mountIndex];
            fighter.propertyData.SetProp(PropDefine.rideId, 1);
        }
        mountIndex = (mountIndex + 1) % mMountList.Count;
    }

    /// <summary>Returns random additional clothes that fit a profession, for example wings.</summary>
    private static int[] GetRandomClothes(int profession) =>
    [
        EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(MagicType.WING, profession)),
        .. ((ReadOnlySpan<int>)[MagicType.FOOT, MagicType.GOD, MagicType.FOOT_ARR, MagicType.MAGIC, MagicType.DEFENSE, MagicType.RIDE])
            .ToArray().Select(type => EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(type, 0))),
    ];

    private static bool HasModel(int id) => ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, id) is not null;
}
