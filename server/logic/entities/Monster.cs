using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// A monster. It walks around near its home until something attacks it, and then fights back. When the attacker is
/// gone or has led it too far away, it runs home. There it calms down, and only then recovers its health.
/// </summary>
internal sealed class Monster : Fighter
{
    /// <summary>
    /// The number of random positions that a monster tries at once when another entity stands too close to it.
    /// </summary>
    private const int ESCAPE_TRIES = 10;

    private readonly MonsterConfig mRow;
    private readonly MonsterDistributeConfig mSpawn;
    private readonly Vector3 mHomePosition;
    private readonly PathWalker mWalker;
    /// <summary>The skill that the monster attacks with; null for a monster that never attacks.</summary>
    private readonly Skill? mSkill;
    /// <summary>
    /// The skills that the monster uses instead of its own because of buffs, by skill and model. A value is null if the
    /// model has no motion for the skill.
    /// </summary>
    private readonly Dictionary<(int Id, int Model), Skill?> mReplacementSkills = [];
    /// <summary>
    /// The IDs of the heroes that have hit the monster since it was last calm. A hero that leaves and comes back is a
    /// new object with the same ID.
    /// </summary>
    private readonly HashSet<long> mAttackers = [];
    /// <summary>True if the monster has just appeared. Players nearby then see how it arrives.</summary>
    private bool mIsAppearing = true;
    private Fighter? mEnemy;
    /// <summary>The position to which the monster walks while it isn't fighting.</summary>
    private Vector3 mGoal;
    /// <summary>The distance from its home in metres at which the monster stops following its enemy.</summary>
    private float mChaseDistance;
    /// <summary>The time at which the monster chooses its next action.</summary>
    private double mNextAction;
    /// <summary>
    /// True if the monster has fought, and hasn't been at home for long enough since then to be calm.
    /// </summary>
    private bool mIsUpset;
    /// <summary>The time at which an upset monster becomes calm, or a calm one recovers some health.</summary>
    private double mNextRecovery;

    public Monster(World world, MonsterDistributeConfig spawn) : base(world, world.CreateId(), new MonsterData(new MonsterCoreData()))
    {
        mSpawn = spawn;
        mRow = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, spawn.configId)!;
        Data.config = mRow;
        Data.Init();
        ((MonsterData)Data).SetCampFrom(mRow);
        EntityUtil.ParseMonsterProp(mRow, Data, isForce: false, isBuffMonster: false);
        mWalker = new PathWalker(this);
        mSkill = mRow.skillIds is [var first, ..] ? new Skill(first, ModelId) : null;
        Heal();
        TakeSpawnPosition(spawn);
        mHomePosition = mGoal = Position;
        Rest();
    }

    /// <summary>The monster's row in the table of monsters.</summary>
    public int MonsterId => mRow.configId;

    /// <summary>True if the monster takes items that other monsters drop.</summary>
    public bool IsThief => mRow.steals;

    /// <summary>
    /// The items that the monster has stolen, as rows of "goods_type", with the IDs of the heroes that they were meant
    /// for.
    /// </summary>
    public List<(int Item, long Owner)> StolenItems { get; } = [];

    public bool IsAtPeace => mEnemy is null && !IsDead;

    public override float Speed => Data.isRooted ? 0 : Math.Max(0, Data.propertyData.GetFloatProp(PropDefine.speed, true));

    public override int ModelId => mRow.modelId;
    public override string Name => mRow.name ?? "";
    public override int Level => mRow.monsterLevel;

    protected override int Kind => EntityType.Monster;
    protected override long ConfigId => mRow.configId;

    protected override IEnumerable<int> Features => [.. Skill.GetFeatures(mRow.skillIds ?? []), .. mRow.featureId ?? []];

    protected override bool IsImmovable => mRow.isEndure || base.IsImmovable;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("groupId", mSpawn.groupId);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("isAppearing", mIsAppearing);
        extra.Insert("extraAttr", DescribeAttributes());
        record.Insert("extra", World.Schema.EncodeAsText("MonsterExtraInfo", extra));
    }

    public override SpObject DescribeAttributes()
    {
        SpObject attributes = base.DescribeAttributes();
        attributes.Insert("speed", Data.coreProp.GetIntProp(PropDefine.speed, false));
        attributes.Insert("monsterType", mRow.monsterType);
        attributes.Insert("fightState", mIsUpset ? 1 : 0);
        return attributes;
    }

    public override void Step(float seconds)
    {
        mIsAppearing = false;
        if (IsDead)
            return;
        if (IsDisabled)
        {
            mWalker.Stop();
            return;
        }
        if (Speed == 0)
            mWalker.Stop();
        // A hero may have moved into the monster's path, so find a new path around the hero.
        if (mEnemy is null && mWalker.IsWalking)
            WalkToAvoidingHeroes(mGoal, mWalker.Speed);
        mWalker.Step(seconds);
        if (mEnemy is not null && mSkill is not null)
            Fight(mEnemy, mSkill);
        else
            StayNearHome();
    }

    public override void TakeDamage(Fighter attacker, int damage)
    {
        if (attacker.Owner is Hero hero)
        {
            hero.Recovery.Interrupt();
            if (damage > 0)
                mAttackers.Add(hero.Id);
        }
        base.TakeDamage(attacker.Owner, damage);

        // Only start a fight with a hero. An attack of another monster can also hit this one, which doesn't fight back.
        if (IsDead || mEnemy is not null || attacker.Owner is not Hero)
            return;
        if (mSkill is not null)
        {
            StartFight(attacker.Owner);
            return;
        }
        // A monster without a skill can't fight back. It only stays where it is for a while, and doesn't recover any health
        // until it is calm again.
        SetFightState(isUpset: true);
        Rest();
    }

    protected override void Die(Fighter killer)
    {
        base.Die(killer);
        Place place = Place!;

        // The heroes that have hit the monster and are still in the place. Heroes that the server controls get no
        // reward.
        Hero[] winners = [.. mAttackers.Select(place.Find).OfType<Hero>().Where(hero => hero.Player is not null)];
        DroppedItem.DropItems(this, mRow, winners);
        foreach (var (item, owner) in StolenItems)
            Theft.ReturnItem(this, item, owner, Array.Find(winners, hero => hero == killer));
        foreach (Hero winner in winners)
        {
            winner.AddExperience(Level);
            if (winner != killer && killer is Hero { Player: not null } friend)
                RecentFriends.MakeFriends(winner, friend);
        }

        World.Schedule.RunAfter(MonsterParameters.FadeTime, () => place.Remove(this));
        // Only monsters that were there from the start are replaced. Others have appeared because of something that
        // happened in the game.
        if (!mSpawn.spawnOnStart)
            return;
        World.Schedule.RunAfter(MonsterParameters.RespawnTime, () => place.Add(new Monster(World, mSpawn)
        {
            Position = MonsterRespawn.FindPosition(place, mHomePosition),
            mNextAction = World.Schedule.Now + MonsterRespawn.WAIT_TIME,
        }));
    }

    private void StartFight(Fighter enemy)
    {
        mEnemy = enemy;
        float distanceToHome = GetHorizontalDistance(mHomePosition);
        mChaseDistance = Math.Max(MonsterParameters.ChaseDistance, distanceToHome + MonsterParameters.MinChaseDistance);
        mNextAction = World.Schedule.Now + MonsterParameters.ReactionTime;
        SetFightState(isUpset: true);
    }

    /// <summary>
    /// Sets whether the monster is upset, and informs the clients. They let a calm monster recover its health by
    /// themselves.
    /// </summary>
    private void SetFightState(bool isUpset)
    {
        if (isUpset == mIsUpset)
            return;
        mIsUpset = isUpset;
        Data.SetFightState(isUpset);
        if (!isUpset)
        {
            Buffs.Remove(MonsterParameters.AngerBuff);
            mAttackers.Clear();
        }
        SendAttributes(("fightState", isUpset ? 1 : 0));
    }

    private void Fight(Fighter enemy, Skill skill)
    {
        bool isEnemyGone = !enemy.CanBeHit || enemy.Data.IsHideState() || enemy.Place != Place;
        if (isEnemyGone || GetHorizontalDistance(mHomePosition) > mChaseDistance)
        {
            mEnemy = null;
            mGoal = mHomePosition;
            Rest();
            return;
        }
        if (World.Schedule.Now < mNextAction)
        {
            CircleEnemy(enemy, skill);
            return;
        }

        float distance = GetHorizontalDistance(enemy.Position);
        // A monster that stands inside its enemy moves away first, but it attacks anyway if that takes too long.
        bool isTooNear = distance < Spacing.MIN_DISTANCE && World.Schedule.Now < mNextAction + Spacing.MAX_OVERLAP_TIME;
        if (distance > skill.AttackDistance || isTooNear)
        {
            mWalker.WalkTo(Spacing.FindStopPosition(this, enemy, skill.StopDistance), Speed);
            return;
        }
        mWalker.Stop();
        if (FindSkillOrReplacement(skill) is { } current)
        {
            Attacks.UseSkill(this, current, enemy);
            skill = current;
        }
        mNextAction = World.Schedule.Now + Math.Max(skill.Cooldown, skill.Duration);
    }

    /// <summary>
    /// Returns the skill that the monster can use now. A buff may have replaced the skill, or transformed the
    /// monster. Returns null if its current model has no motion for the skill.
    /// </summary>
    private Skill? FindSkillOrReplacement(Skill skill)
    {
        int replacement = Buffs.FindReplacement(skill);
        int id = replacement > 0 ? replacement : skill.Id;
        int model = Buffs.Transformation?.modelId ?? ModelId;
        if (id == skill.Id && model == ModelId)
            return skill;
        if (!mReplacementSkills.TryGetValue((id, model), out Skill? current))
        {
            current = Skill.HasMotion(id, model) ? new Skill(id, model, replaced: skill) : null;
            mReplacementSkills.Add((id, model), current);
        }
        return current;
    }

    /// <summary>
    /// Lets monsters of some kinds move around their enemy between two attacks. They only take direct paths, because a
    /// long path around a cliff would lead them out of the fight.
    /// </summary>
    private void CircleEnemy(Fighter enemy, Skill skill)
    {
        // The last attack began about one cooldown before the next action.
        double attackEnd = mNextAction - skill.Cooldown + MonsterParameters.AttackTime;
        float distanceToEnemy = mRow.circles;
        if (distanceToEnemy == 0 || mWalker.IsWalking || World.Schedule.Now < attackEnd)
            return;
        Vector3 offset = (Position - enemy.Position) with { Y = 0 };
        // Without the small addition, there would be no direction if both stood at the same position.
        Vector3 direction = Vector3.Normalize(offset + new Vector3(0.01f, 0, 0));
        var turn = Quaternion.CreateFromAxisAngle(Vector3.UnitY, MonsterParameters.CircleAngle);
        Vector3 nextDirection = Vector3.Transform(direction, turn);
        mWalker.WalkTo(Place!.Ground.SlideTo(Position, enemy.Position + nextDirection * distanceToEnemy), Speed);
    }

    private void StayNearHome()
    {
        bool isHome = GetHorizontalDistance(mHomePosition) < 2 * MonsterParameters.RoamDistance;
        // After a fight, a monster is upset until it has rested at its home.
        if (mIsUpset && !isHome)
            WalkToAvoidingHeroes(mHomePosition, Speed);
        // Start the rest again in each step, so that its full time remains when the monster arrives.
        if (mWalker.IsWalking)
            Rest();
        if (World.Schedule.Now >= mNextRecovery)
        {
            SetFightState(isUpset: false);
            Recover();
        }
        WalkIfStartledOrRested(isHome);
    }

    /// <summary>
    /// Lets the monster walk to another position near its home, if it has rested there for long enough, or if another
    /// entity stands too close to it.
    /// </summary>
    private void WalkIfStartledOrRested(bool isHome)
    {
        // A monster that doesn't graze only walks to get back home.
        bool canWalk = mRow.grazes || !isHome;
        // An entity that comes too close startles the monster, even while it is upset. Otherwise, an upset monster stays
        // where it is until it is calm.
        bool isStartled = !mWalker.IsWalking && !Spacing.IsFree(this, Place!, Position);
        bool hasRested = !mIsUpset && World.Schedule.Now >= mNextAction;
        bool hasReason = isStartled || hasRested;
        if (!canWalk || !hasReason)
            return;

        float speed = isHome && !isStartled ? Speed * MonsterParameters.RoamSpeedFactor : Speed;
        // A startled monster tries several positions, until one of them is free.
        for (int tries = isStartled ? ESCAPE_TRIES : 1; tries > 0 && !mWalker.IsWalking; tries--)
        {
            Vector3 next = PickPositionNearHome();
            if (Spacing.IsFree(this, Place!, next))
                WalkToAvoidingHeroes(next, speed);
        }
    }

    /// <summary>Returns a random position near the monster's home, or the home itself if the monster doesn't graze.</summary>
    private Vector3 PickPositionNearHome()
    {
        float angle = World.Random.NextSingle() * MathF.Tau;
        float distance = mRow.grazes ? World.Random.NextSingle() * MonsterParameters.RoamDistance : 0;
        return mHomePosition + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * distance;
    }

    /// <summary>
    /// Lets the monster walk to a position while it isn't fighting. The path leads around heroes, even if they lie on
    /// the ground.
    /// </summary>
    private void WalkToAvoidingHeroes(Vector3 position, float speed)
    {
        mGoal = position;
        foreach (Hero hero in Place!.Entities.OfType<Hero>())
            position = GetDetour(hero, MonsterParameters.PassingDistance, position);
        mWalker.WalkTo(position, speed);
    }

    private void Recover()
    {
        if (HasFullHealth || mRow is not { awayRecover: > 0, awayRecoverInterval: > 0 })
            return;
        mNextRecovery = World.Schedule.Now + mRow.awayRecoverInterval;
        // The table has the recovered part of the full health in percent.
        Health += (int)(mRow.awayRecover * 0.01f * MaxHealth);
        SendHealth();
    }

    /// <summary>
    /// Lets the monster stay where it is for a while. An upset monster then needs the full time again to become calm.
    /// </summary>
    private void Rest()
    {
        mNextAction = World.Schedule.Now + MonsterParameters.RoamPause * (0.5f + World.Random.NextSingle());
        if (mIsUpset)
            mNextRecovery = World.Schedule.Now + MonsterParameters.CalmingTime;
    }
}
