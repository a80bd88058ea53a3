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
/// The hero and other players meet beasts on a meadow, in front of a camera, and the client simulates all of them. Each looks
/// for the nearest foe, goes there and strikes. One seed decides all that chance does.
/// </summary>
internal sealed class Battle
{
    private const long HERO = 1;
    private const float REACH = 19;
    /// <summary>Frames after which somebody thinks again, and of a skill's reach how far he goes.</summary>
    private const int PAUSE = 10;
    private const float NEAR = 0.8f;
    private static readonly int[] mBeasts = [21, 22];

    private readonly SceneManager mScene;
    private readonly int mLife;
    private readonly List<Fighter> mFighters = [];
    private int mFrame;

    /// <param name="scene">An empty one, with the bundles of its beings open.</param>
    /// <param name="until">Lets frames pass until something holds.</param>
    public Battle(SceneManager scene, Action<Func<bool>> until, int players, int beasts, int life, int seed)
    {
        (mScene, mLife) = (scene, life);
        RandomHelper.globalRandom = new Random(seed);
        var dice = new Random(seed);
        for (int i = 0; i < players + beasts; i++)
        {
            bool isPlayer = i < players;
            long id = i == 0 ? EnterHero() : isPlayer ? EnterPlayer(1 + i % 2) : EnterBeast(mBeasts[i % mBeasts.Length]);
            until(() => scene.GetObjectById<FightEntity>(id) is { isActive: true });
            Add(id, new((dice.NextSingle() - 0.5f) * 2 * REACH, 0, REACH * (isPlayer ? -0.5f : 0.5f) * dice.NextSingle()));
        }
    }

    /// <summary>Who struck whom, and how hard, in the order in which it happened.</summary>
    public List<string> Hits { get; } = [];

    public int AliveCount => mFighters.Count(IsAlive);

    /// <summary>A meadow and a camera that has all of it in view.</summary>
    public static void CreateGroundAndCamera()
    {
        Ground.Create(REACH + 1);
        WindowHelper.InitSceen();
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        camera.Transform.Position = new(0, 30, -40);
        camera.Transform.Rotation = Angles.ToRotation(new(36, 0, 0));
    }

    /// <summary>To be called before each frame.</summary>
    public void ControlFighters()
    {
        mFrame++;
        for (int i = 0; i < mFighters.Count; i++)
            if ((mFrame + i) % PAUSE == 0 && IsAlive(mFighters[i]))
                ControlFighter(mFighters[i]);
    }

    /// <summary>To be called in each frame of a battle in which nobody is to die.</summary>
    public void HealFighters()
    {
        foreach (Fighter fighter in mFighters)
            if (fighter.Data.coreProp.GetLongProp(PropDefine.hp) < mLife / 2)
                fighter.Data.coreProp.SetProp(PropDefine.hp, (long)mLife);
    }

    /// <summary>Each shows what he does now and then when he has nothing to do.</summary>
    public void PlayIdleMotions() => mFighters.ForEach(fighter => fighter.Entity.SetCurState(State.SHOW));

    private long EnterHero()
    {
        (GlobalContext.loginManager.playerInfo.entityId, GlobalContext.loginManager.playerInfo.prof) = (HERO, 1);
        mScene.CreateHero();
        return HERO;
    }

    private long EnterPlayer(int prof)
    {
        long id = mScene.CreateEntity(new PlayerCoreData { etype = EntityType.Player, configID = prof, prof = prof });
        EntityData data = mScene.GetEntityData(id)!;
        (data.camp, data.isInHide) = (Camp.Player, false);
        return id;
    }

    private long EnterBeast(int row) =>
        mScene.CreateEntity(new MonsterCoreData { etype = EntityType.Monster, configID = row });

    private void Add(long id, Vector3 place)
    {
        var fighter = new Fighter(mScene.GetObjectById<FightEntity>(id)!, (FightData)mScene.GetEntityData(id)!);
        int number = mFighters.Count;
        // Otherwise the hero would be a server's.
        fighter.Data.SetMode(EntityMode.SINGLE);
        fighter.Data.coreProp.SetProp(PropDefine.hpMax, mLife);
        fighter.Data.coreProp.SetProp(PropDefine.hp, (long)mLife);
        fighter.Data.isDead = false;
        fighter.Entity.position = place;
        fighter.Data.coreData.behitBox.Bind(node =>
        {
            var hit = (BeHitBoxData)node;
            int hitter = mFighters.FindIndex(one => one.Data.id == hit.hitId);
            Hits.Add(string.Create(CultureInfo.InvariantCulture, $"{mFrame}: {hitter} strikes {number} for {hit.hurt}"));
        });
        mFighters.Add(fighter);
    }

    private bool IsAlive(Fighter fighter) =>
        !fighter.Data.isDead && ReferenceEquals(mScene.GetEntityData(fighter.Data.id), fighter.Data);

    private void ControlFighter(Fighter fighter)
    {
        if (fighter.Target is null || !IsAlive(fighter.Target))
            fighter.Target = FindTarget(fighter);
        if (fighter.Target is not { } foe)
            return;
        Vector3 way = foe.Entity.position - fighter.Entity.position;
        if (way.Length() > fighter.Skill.triggerDistance![1] * NEAR)
        {
            fighter.Entity.MoveToPoint(foe.Entity.position, false, false);
            return;
        }
        fighter.Entity.StopMove();
        fighter.Data.aoiSkillData.forward = Vectors.NormalizeOrZero(way);
        fighter.Entity.UseSkill(fighter.Skill.id, 1, foe.Data.id, false);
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
