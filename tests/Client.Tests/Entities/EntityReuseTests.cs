using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// A removed entity is kept and used again for the next one of its type. Each type must then behave exactly as the first time:
/// it appears, does what it can do, is hurt and is removed. The client simulates all entities.
/// </summary>
public sealed class EntityReuseTests : FightTest
{
    /// <summary>Stands for entities that don't fight.</summary>
    private const int NO_SKILL = 0;
    /// <summary>An archer's skill, and the arrow that it shoots.</summary>
    private const int QUICK_SHOT = 201;
    /// <summary>An arrow that flies on after a hit.</summary>
    private const int RUNE_ARROW = 202;
    /// <summary>A pet in the shape of a kestrel, and its skill.</summary>
    private const int KESTREL_PET = 401;
    /// <summary>An item that is shown as a kestrel. Pets can look like it, and others have it as a follower.</summary>
    private const int FEATHER = 3;
    /// <summary>A row that each of the other tables has.</summary>
    private const int FIRST_ROW = 1;

    private static readonly Vector3 mStart = new(3, 0, 3);
    /// <summary>Where the entity walks, or where loot is thrown.</summary>
    private static readonly Vector3 mWalkTarget = new(5, 0, 3);
    private static readonly Vector3 mVictimPosition = new(6.4f, 0, 3);

    /// <summary>What the current entity has done: its states, motions, movements and hits.</summary>
    private readonly List<string> mLog = [];
    /// <summary>A monster and a player, so that any entity has an enemy.</summary>
    private readonly FightEntity[] mVictims;
    private BaseEntity mEntity = null!;
    /// <summary>True if a victim was hit in this frame.</summary>
    private bool mHasHit;

    public EntityReuseTests()
    {
        OpenBundles("resources_prefab*");
        // Followers and pets are only visible if their owner, the hero, is.
        WaitForHero();
        mVictims = [AddRam(mVictimPosition), AddPlayer(ARCHER, mVictimPosition)];
        foreach (FightEntity victim in mVictims)
            GetData(victim).coreData.behitBox.Bind(_ => mHasHit = true);
    }

    /// <param name="expectedSteps">
    /// What the entity must do, in this order: states, such as "Run", motions of its model, such as "run", and the words "moves"
    /// and "hits".
    /// </param>
    [Theory]
    // Fighters walk and stop. They use their skill, which hits somebody. Then they are hit, stagger (Rigidity), and die.
    [InlineData(EntityType.Hero, DANCER, LUNGE, "Run Stand Skill hits Stand Rigidity Stand Die")]
    [InlineData(EntityType.Player, ARCHER, QUICK_SHOT, "Run Stand Skill hits Stand Rigidity Stand Die")]
    [InlineData(EntityType.Monster, MOSSRAM, BUTT, "Run Stand Skill hits Stand Rigidity Stand Die DisAppear")]
    [InlineData(EntityType.Deputy, FIRST_ROW, REAPING_TURN, "Run Stand Skill hits Stand Rigidity Stand Die")]
    // Pets can't die.
    [InlineData(EntityType.Pet, KESTREL_PET, KESTREL_PET, "Run Stand Skill hits Stand Rigidity Stand")]
    // Entities that don't fight have no states. A trader walks.
    [InlineData(EntityType.Npc, TRADER, NO_SKILL, "stand run stand")]
    [InlineData(EntityType.Bullet, QUICK_SHOT, NO_SKILL, "moves hits")]
    [InlineData(EntityType.HeroBullet, RUNE_ARROW, NO_SKILL, "moves hits")]
    // These two only stand there.
    [InlineData(EntityType.Doodad, FIRST_ROW, NO_SKILL, "")]
    [InlineData(EntityType.Plant, FIRST_ROW, NO_SKILL, "")]
    // Things that a monster drops are thrown to the ground.
    [InlineData(EntityType.Drop, FIRST_ROW, NO_SKILL, "moves")]
    [InlineData(EntityType.Loot, FIRST_ROW, NO_SKILL, "moves")]
    [InlineData(EntityType.Follow, FEATHER, NO_SKILL, "stand moves")]
    public void A_reused_entity_behaves_as_the_first_time(int type, int row, int skill, string expectedSteps)
    {
        // This adds an entity, makes it act, removes it, and writes to the log what it has done in each frame.
        UseEntity(type, row, skill);
        string[] firstLog = [.. mLog];
        BaseEntity firstEntity = mEntity;

        // Check that the entity has done everything. Otherwise the comparison below would prove little.
        int index = -1;
        foreach (string step in expectedSteps.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            index = Array.FindIndex(firstLog, index + 1, line => line.Contains(step));
            Assert.True(index >= 0, $"no \"{step}\" in:\n{string.Join('\n', firstLog)}");
        }

        // The second entity is the first one again, with other data.
        mLog.Clear();
        UseEntity(type, row, skill);

        Assert.Same(firstEntity, mEntity);
        Assert.Equal(firstLog, mLog);
    }

    /// <summary>Adds an entity, makes it act, and removes it.</summary>
    private void UseEntity(int type, int row, int skill)
    {
        // What followers do depends on how long the hero has been standing.
        if (Scene.GetObjectById<HeroEntity>(HERO) is { } hero)
            RestartStanding(hero);
        RandomHelper.globalRandom = new Random(3);
        long id = AddEntity(type, row);
        if (mEntity is FightEntity fighter && skill != NO_SKILL)
            Fight(fighter, skill);
        else if (type == EntityType.Npc)
        {
            GetData(mEntity).coreProp.SetProp(PropDefine.speed, 3f);
            WalkTo(mEntity, mWalkTarget);
        }
        for (int i = 0; i < 90 && Scene.IsEntityExist(id); i++)
            StepAndLog();
        Scene.RemoveEntity(id);
        Until(() => !Scene.IsEntityExist(id));
    }

    private long AddEntity(int type, int row)
    {
        if (type == EntityType.Hero)
        {
            Scene.RemoveEntity(HERO);
            Until(() => !Scene.IsEntityExist(HERO));
            Scene.CreateHero();
            mEntity = WaitForHero();
            GetData(mEntity).SetMode(EntityMode.SINGLE);
            mEntity.position = mStart;
            return HERO;
        }
        // Bullets fly along z, so they start in front of the victims.
        bool isBullet = type is EntityType.Bullet or EntityType.HeroBullet;
        Vector3 position = isBullet ? mVictimPosition + new Vector3(0, 1.2f, -5) : mStart;
        mEntity = AddEntity<BaseEntity>(CreateCoreData(type, row), position);
        return mEntity.id;
    }

    private BaseCoreData CreateCoreData(int type, int row)
    {
        BaseCoreData core = type switch
        {
            EntityType.Player => new PlayerCoreData { prof = row },
            EntityType.Monster => new MonsterCoreData(),
            EntityType.Deputy => new DeputyCoreData
            {
                prof = row, fightAttrs = new() { [PropDefine.hpMax] = HEALTH, [PropDefine.speed] = 5 },
            },
            EntityType.Pet => new PetCoreData { belongID = HERO, magicalList = [FEATHER] },
            EntityType.Npc => new NpcCoreData(),
            EntityType.Doodad => new DoodadCoreData(),
            EntityType.Plant => new PlantCoreData(),
            EntityType.Drop => new DropCoreData { beginPos = mWalkTarget },
            EntityType.Loot => new LootCoreData
            {
                param = "[[11, true], [1, 12, 0, 0.3, 0]]", traceEid = HERO, targetPos = mWalkTarget,
            },
            EntityType.Follow => new FollowCoreData { belongID = HERO },
            _ => new BulletCoreData
            {
                // A HeroBullet belongs to the hero, and the other type to another archer.
                belongID = type == EntityType.HeroBullet ? HERO : mVictims[1].id,
                skillID = QUICK_SHOT,
                skillLvl = 1,
                skillData = new() { skillID = QUICK_SHOT, skillLvl = 1 },
            },
        };
        core.etype = type;
        core.configID = row;
        return core;
    }

    /// <summary>Makes a fighter walk, attack, stagger and die.</summary>
    private void Fight(FightEntity fighter, int skill)
    {
        FightData data = GetFightData(fighter);
        if (fighter is PlayerEntity)
            data.camp = Camp.Player;
        if (fighter is not PetEntity)
            SetHealth(data, HEALTH);
        // In a fight, a pet doesn't follow its owner, and no entity plays other motions while it stands.
        data.SetFightState(true);
        Step();
        fighter.SetCurState(State.STAND);

        WalkTo(fighter, mWalkTarget);
        LogUntilEndOf(State.RUN);
        data.aoiSkillData.forward = Vector3.UnitX;
        TryUseSkill(fighter, skill);
        LogUntilEndOf(State.SKILL);
        SendHit(fighter, damage: 10);
        LogUntilEndOf(State.RIGIDITY);
        SendHit(fighter, damage: 10 * HEALTH);
    }

    /// <summary>Runs frames until the entity has been in a state and stands again.</summary>
    private void LogUntilEndOf(int state)
    {
        bool hasBegun = false;
        Until(() =>
        {
            if (mEntity.IsStateOn(state))
                hasBegun = true;
            StepAndLog();
            return hasBegun && mEntity.IsStateOn(State.STAND);
        }, State.GetStateName(state));
    }

    private void SendHit(FightEntity fighter, int damage) => SendHit(GetData(fighter), damage, "hit", attacker: 9,
        fighter is MonsterEntity ? EntityType.Hero : EntityType.Monster);

    /// <summary>
    /// Runs a frame, and describes the entity: its state and motions, whether it has moved or hit something, and its position.
    /// A description is only added to the log if it differs from the last one.
    /// </summary>
    private void StepAndLog()
    {
        Vector3 oldPosition = mEntity.position;
        Step();
        if (mEntity.transform == null)
            return;
        AnimationPlayer? player = mEntity.transform.GetComponent<AnimationPlayer>();
        IEnumerable<string> motions = player == null ? [] : player.Where(motion => motion.Enabled).Select(motion => motion.Name);
        bool hasMoved = Vector3.Distance(oldPosition, mEntity.position) > 0.001f;
        string line = $"{State.GetStateName(mEntity.GetCurState())} {string.Join('+', motions.Order())}" +
            (hasMoved ? " moves" : "") + (mHasHit ? " hits" : "") + $" at {mEntity.position:F1}";
        if (mLog.Count == 0 || mLog[^1] != line)
            mLog.Add(line);

        mHasHit = false;
        foreach (FightEntity victim in mVictims)
            SetHealth(GetFightData(victim), HEALTH);
    }
}
