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
    /// <summary>
    /// The models of mounts have IDs from 70000 on. Each multiple of 10 is a mount, and the nine IDs after it are its
    /// variants.
    /// </summary>
    private const int MOUNT_MODEL_ID = 70000, IDS_PER_MOUNT = 10;
    private const int SHOWN_PLAYERS = 200;
    private const int PROFESSIONS = 5;
    /// <summary>The number of frames between two walks, and between two changes of the mount.</summary>
    private const int WALK_INTERVAL = 60, MOUNT_INTERVAL = 180;
    /// <summary>Metres between two players of the row, and the distance along each axis that they walk.</summary>
    private const float STEP_LENGTH = 2;
    /// <summary>Metres between the hero and the row.</summary>
    private const float ROW_DISTANCE = 6;
    private const long HERO_HEALTH = 100_000_000;

    private readonly List<int> mMountList = [];
    private bool isMoveBack;
    private int mountIndex;

    public override void Enter(string[] param)
    {
        // The first parameter has no effect, but it must be an integer.
        ParseInt(param, 0);
        bool includeVariants = ParseInt(param, 1) == 1;
        int mount = ParseInt(param, 2);
        int maxModelId = ParseInt(param, 3);
        if (mount <= 0)
            AddAllMounts(maxModelId, includeVariants);
        else if (HasModel(mount))
            mMountList.Add(mount);
        else
            LogHelper.Error($"{mount} not in config");
        LogHelper.Info($"{mMountList.Count} mounts");
        base.Enter(param);
    }

    private void AddAllMounts(int maxModelId, bool includeVariants)
    {
        IEnumerable<ModelConfig> rows = ConfigHelper.GetConfigs(ResourceDefine.ModelCfg).OfType<ModelConfig>();
        foreach (int id in rows.Select(row => row.modelId).Order())
        {
            bool isMount = id >= MOUNT_MODEL_ID && id <= maxModelId;
            bool isVariant = id % IDS_PER_MOUNT != 0;
            if (isMount && (includeVariants || !isVariant))
                mMountList.Add(id);
        }
    }

    protected override void PrepareHero(HeroData hero)
    {
        JoinGang(hero, HERO_GANG);
        SetHealth(hero, HERO_HEALTH);
    }

    protected override void StepCreateEntity()
    {
        // MAX_PLAYER and ENTITY_COUNT are variables in spite of their names.
        GlobalConstant.MAX_PLAYER = SHOWN_PLAYERS;
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, SHOWN_PLAYERS);
        for (int profession = 1; profession <= PROFESSIONS; profession++)
        {
            LogHelper.Info($"{profession} prof 1 players");
            var offset = new Vector3(ROW_DISTANCE, 0, (PROFESSIONS - profession) * STEP_LENGTH);
            PlayerData? player = SimulatedPlayers.CreatePlayer(
                profession, mHeroData.coreData.position + offset, Quaternion.Identity, GetRandomClothes(profession));
            if (player is null)
                continue;
            JoinGang(player, GetRandomGang());
            entityList.Add(player.id);
        }
        ENTITY_COUNT = entityList.Count;
        mCount = entityList.Count;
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
        float distance = isMoveBack ? -STEP_LENGTH : STEP_LENGTH;
        var offset = new Vector3(distance, 0, distance);
        foreach (long id in mAddList)
            if (Scene.GetEntityData(id) is FightData { stateData.state: not (State.RUN or State.SKILL) } fighter)
                MoveEntity(id, fighter.coreData.distData.bornPos + offset);
        isMoveBack = !isMoveBack;
    }

    /// <summary>Puts all players on the next mount of the list.</summary>
    private void MountAll()
    {
        if (mMountList.Count == 0)
            return;
        foreach (long id in mAddList)
        {
            // A missing player ends this round, so the players after it keep their mounts.
            if (Scene.GetEntityData(id) is not FightData fighter)
                return;
            fighter.outlook.rideModelId = mMountList[mountIndex];
            // 1 means that the player is riding.
            fighter.propertyData.SetProp(PropDefine.rideId, 1);
        }
        mountIndex = (mountIndex + 1) % mMountList.Count;
    }

    /// <summary>Returns random additional clothes that fit a profession, for example wings.</summary>
    private static int[] GetRandomClothes(int profession) =>
    [
        GetRandomItem(MagicType.WING, profession), GetRandomItem(MagicType.FOOT), GetRandomItem(MagicType.GOD),
        GetRandomItem(MagicType.FOOT_ARR), GetRandomItem(MagicType.MAGIC), GetRandomItem(MagicType.DEFENSE),
        GetRandomItem(MagicType.RIDE),
    ];

    /// <param name="profession">0 for items that fit every profession.</param>
    private static int GetRandomItem(int type, int profession = 0) =>
        EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(type, profession));

    private static bool HasModel(int id) => ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, id) is not null;
}
