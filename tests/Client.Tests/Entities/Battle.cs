using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Entities;

/// <summary>
/// The hero and other players fight against monsters in front of a camera. The client simulates all of them. Each fighter
/// walks to the nearest enemy and attacks it. The same seed always leads to the same battle.
/// </summary>
internal sealed class Battle
{
    private const long HERO = 1;
    /// <summary>The fighters start within this distance of the origin, along x and along z.</summary>
    private const float AREA = 19;
    /// <summary>The number of frames between two decisions of a fighter.</summary>
    private const int DECISION_INTERVAL = 10;
    /// <summary>A fighter attacks as soon as the target is within this share of the skill's range.</summary>
    private const float RANGE_SHARE = 0.8f;
    private static readonly int[] mMonsterRows = [21, 22];

    private readonly SceneManager mScene;
    private readonly int mHealth;
    private readonly List<Fighter> mFighters = [];
    private int mFrame;

    /// <param name="scene">An empty scene. The bundles with the models of the fighters must be open.</param>
    /// <param name="until">Runs frames until a condition is true.</param>
    public Battle(SceneManager scene, Action<Func<bool>> until, int players, int monsters, int health, int seed)
    {
        mScene = scene;
        mHealth = health;
        RandomHelper.globalRandom = new Random(seed);
        var random = new Random(seed);
        for (int i = 0; i < players + monsters; i++)
        {
            bool isPlayer = i < players;
            long id;
            if (i == 0)
                id = CreateHero();
            else if (isPlayer)
                id = CreatePlayer(1 + i % 2);
            else
                id = CreateMonster(mMonsterRows[i % mMonsterRows.Length]);
            until(() => scene.GetObjectById<FightEntity>(id) is { isActive: true });

            // The players are on one side, and the monsters on the other.
            float x = (random.NextSingle() - 0.5f) * 2 * AREA;
            float z = AREA * (isPlayer ? -0.5f : 0.5f) * random.NextSingle();
            AddFighter(id, new(x, 0, z));
        }
    }

    /// <summary>All hits in their order, with the frame, the attacker, the target and the damage.</summary>
    public List<string> Hits { get; } = [];

    public int AliveCount => mFighters.Count(IsAlive);

    /// <summary>Creates level ground, and a camera that has all of it in view.</summary>
    public static void CreateGroundAndCamera()
    {
        Ground.Create(AREA + 1);
        WindowHelper.InitSceen();
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        camera.Transform.Position = new(0, 30, -40);
        camera.Transform.Rotation = Angles.ToRotation(new(36, 0, 0));
    }

    /// <summary>Decides what the fighters do next. Call this before each frame.</summary>
    public void ControlFighters()
    {
        mFrame++;
        for (int i = 0; i < mFighters.Count; i++)
        {
            // Not all fighters decide in the same frame.
            bool isDue = (mFrame + i) % DECISION_INTERVAL == 0;
            if (isDue && IsAlive(mFighters[i]))
                ControlFighter(mFighters[i]);
        }
    }

    /// <summary>Heals badly hurt fighters. Call this in each frame of a battle in which nobody may die.</summary>
    public void HealFighters()
    {
        foreach (Fighter fighter in mFighters)
            if (fighter.Data.coreProp.GetLongProp(PropDefine.hp) < mHealth / 2)
                fighter.Data.coreProp.SetProp(PropDefine.hp, (long)mHealth);
    }

    /// <summary>Makes all fighters play the motion that they sometimes play while they stand.</summary>
    public void PlayIdleMotions() => mFighters.ForEach(fighter => fighter.Entity.SetCurState(State.SHOW));

    private long CreateHero()
    {
        GlobalContext.loginManager.playerInfo.entityId = HERO;
        GlobalContext.loginManager.playerInfo.prof = 1;
        mScene.CreateHero();
        return HERO;
    }

    private long CreatePlayer(int prof)
    {
        long id = mScene.CreateEntity(new PlayerCoreData { etype = EntityType.Player, configID = prof, prof = prof });
        EntityData data = mScene.GetEntityData(id)!;
        data.camp = Camp.Player;
        data.isInHide = false;
        return id;
    }

    private long CreateMonster(int row) =>
        mScene.CreateEntity(new MonsterCoreData { etype = EntityType.Monster, configID = row });

    private void AddFighter(long id, Vector3 position)
    {
        var fighter = new Fighter(mScene.GetObjectById<FightEntity>(id)!, (FightData)mScene.GetEntityData(id)!);
        int index = mFighters.Count;
        // Without this, the hero would wait for a server.
        fighter.Data.SetMode(EntityMode.SINGLE);
        fighter.Data.coreProp.SetProp(PropDefine.hpMax, mHealth);
        fighter.Data.coreProp.SetProp(PropDefine.hp, (long)mHealth);
        fighter.Data.isDead = false;
        fighter.Entity.position = position;
        fighter.Data.coreData.behitBox.Bind(node =>
        {
            var hit = (BeHitBoxData)node;
            int attacker = mFighters.FindIndex(other => other.Data.id == hit.hitId);
            Hits.Add(string.Create(CultureInfo.InvariantCulture, $"{mFrame}: {attacker} hits {index} for {hit.hurt}"));
        });
        mFighters.Add(fighter);
    }

    /// <summary>Returns false also for a fighter that was removed, even if its ID is used again.</summary>
    private bool IsAlive(Fighter fighter) =>
        !fighter.Data.isDead && ReferenceEquals(mScene.GetEntityData(fighter.Data.id), fighter.Data);

    private void ControlFighter(Fighter fighter)
    {
        if (fighter.Target is null || !IsAlive(fighter.Target))
            fighter.Target = FindTarget(fighter);
        Fighter? target = fighter.Target;
        if (target is null)
            return;

        Vector3 toTarget = target.Entity.position - fighter.Entity.position;
        float range = fighter.Skill.triggerDistance![1];
        if (toTarget.Length() > range * RANGE_SHARE)
        {
            fighter.Entity.MoveToPoint(target.Entity.position, isForce: false, isIngroneObstruct: false);
            return;
        }
        fighter.Entity.StopMove();
        fighter.Data.aoiSkillData.forward = Vectors.NormalizeOrZero(toTarget);
        fighter.Entity.UseSkill(fighter.Skill.id, level: 1, target.Data.id, isAutoNext: false);
    }

    private Fighter? FindTarget(Fighter fighter) => mFighters
        .Where(other => IsAlive(other) && fighter.Data.IsEnemy(other.Data))
        .MinBy(other => Vector3.DistanceSquared(other.Entity.position, fighter.Entity.position));

    private sealed class Fighter(FightEntity entity, FightData data)
    {
        public readonly FightEntity Entity = entity;
        public readonly FightData Data = data;
        public readonly ExpreSkillConfig Skill = ConfigHelper.GetConfig<ExpreSkillConfig>(
            ResourceDefine.ExpreCfg, data.config switch
            {
                PlayerConfig player => player.normalSkillId,
                MonsterConfig monster => monster.skillIds![0],
                _ => 0,
            })!;
        public Fighter? Target;
    }
}
