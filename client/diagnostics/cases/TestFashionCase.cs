using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// A player of each calling in a row beside the hero, who walk to and fro and mount. Its values: any number, 1 for variants of
/// mounts too, and the model of their mount; or 0 for each of those from 70000 up to the fourth value.
/// </summary>
public sealed class TestFashionCase : CrowdCase
{
    private const int MOUNT_MODEL_ID = 70000, VARIANTS = 10;
    private const int SHOWN_PLAYERS = 200;
    private const int PROFESSIONS = 5;
    /// <summary>Frames from one walk, and from one mount, to the next.</summary>
    private const int WALK = 60, MOUNT = 180;
    private const float STEP = 2;

    private readonly List<int> mMountList = [];
    private bool isMoveBack;
    private int mountIndex;

    public override void Enter(string[] param)
    {
        ToInt(param, 0);
        bool isStyle = ToInt(param, 1) == 1;
        int mount = ToInt(param, 2), last = ToInt(param, 3);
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
                .Where(id => id >= MOUNT_MODEL_ID && id <= last && (isStyle || id % VARIANTS == 0)).Order());
        }
        LogHelper.Info($"{mMountList.Count} mounts");
        base.Enter(param);
    }

    protected override void Prepare(HeroData hero)
    {
        JoinGang(hero, 1);
        Strengthen(hero, 100_000_000);
    }

    protected override void StepCreateEntity()
    {
        GlobalConstant.MAX_PLAYER = SHOWN_PLAYERS;
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, SHOWN_PLAYERS);
        for (int profession = 1; profession <= PROFESSIONS; profession++)
        {
            LogHelper.Info($"{profession} prof 1 players");
            Vector3 place = mHeroData.coreData.position + new Vector3(6, 0, (PROFESSIONS - profession) * STEP);
            if (SimulatedPlayers.CreatePlayer(profession, place, Quaternion.Identity, ChooseLooks(profession)) is not { } player)
                continue;
            JoinGang(player, RandomHelper.RandomInt(3, 1));
            entityList.Add(player.id);
        }
        ENTITY_COUNT = mCount = entityList.Count;
    }

    protected override void StepWaitSeconds()
    {
        waitCount++;
        if (waitCount % MOUNT == 0)
            MountAll();
        else if (waitCount % WALK == 0)
            MoveAll();
    }

    private void MoveAll()
    {
        float away = isMoveBack ? -STEP : STEP;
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

    /// <summary>All on the same one, each time on the next.</summary>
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

    /// <summary>Anything over the clothes and weapons of his calling.</summary>
    private static int[] ChooseLooks(int profession) =>
    [
        EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(MagicType.WING, profession)),
        .. ((ReadOnlySpan<int>)[MagicType.FOOT, MagicType.GOD, MagicType.FOOT_ARR, MagicType.MAGIC, MagicType.DEFENSE, MagicType.RIDE])
            .ToArray().Select(type => EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(type, 0))),
    ];

    private static bool HasModel(int id) => ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, id) is not null;
}
