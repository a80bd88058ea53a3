using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// A beast of the tables. It roams about its home in peace, strikes back at whoever struck it, and runs home when he is
/// gone or has led it too far away. There it calms down, and only then gets its life back.
/// </summary>
internal sealed class Beast : Fighter
{
    /// <summary>Places that it tries at once when somebody has stepped into it.</summary>
    private const int STARTLED = 10;

    private readonly MonsterConfig mRow;
    private readonly MonsterDistributeConfig mHome;
    private readonly Vector3 mHomePlace;
    private readonly Walk mWalk;
    /// <summary>Null for one that never strikes.</summary>
    private readonly Skill? mSkill;
    /// <summary>
    /// What it has done in the place of that, by skills and models. Null for what a shape has no motion for.
    /// </summary>
    private readonly Dictionary<(int Id, int Model), Skill?> mOthers = [];
    /// <summary>The heroes who have struck it since it was last calm, by their ids: some may have come back meanwhile.</summary>
    private readonly HashSet<long> mHunters = [];
    /// <summary>It comes just now, and those who are there see how.</summary>
    private bool mIsNew = true;
    private Fighter? mFoe;
    /// <summary>Where it goes in peace.</summary>
    private Vector3 mGoal;
    /// <summary>Metres from its home to which it follows its foe.</summary>
    private float mReach;
    /// <summary>When it does something again.</summary>
    private double mRested;
    /// <summary>It has fought, and hasn't been at home for long enough since.</summary>
    private bool mIsUpset;
    /// <summary>When it gets some of its life back, once it is calm.</summary>
    private double mRecovers;

    public Beast(World world, MonsterDistributeConfig home) : base(world, world.NextId(), new MonsterData(new MonsterCoreData()))
    {
        mHome = home;
        mRow = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, home.configId)!;
        Data.config = mRow;
        Data.Init();
        ((MonsterData)Data).TakeCamp(mRow);
        EntityUtil.ParseMonsterProp(mRow, Data, isForce: false, isBuffMonster: false);
        mWalk = new Walk(this);
        mSkill = mRow.skillIds is [var first, ..] ? new Skill(first, Model) : null;
        Heal();
        Settle(home);
        mHomePlace = mGoal = Position;
        Rest();
    }

    /// <summary>Its row in the table of beasts.</summary>
    public int Number => mRow.configId;

    /// <summary>It takes what others leave behind.</summary>
    public bool Steals => mRow.steals;

    /// <summary>What it has stolen, by the rows of "goods_type", and from which hero.</summary>
    public List<(int Thing, long Owner)> Loot { get; } = [];

    public bool IsAtPeace => mFoe is null && !IsDead;

    public override float Speed => Data.isRooted ? 0 : Math.Max(0, Data.propertyData.GetFloatProp(PropDefine.speed, true));

    public override int Model => mRow.modelId;
    public override string Name => mRow.name ?? "";
    public override int Level => mRow.monsterLevel;

    protected override int Kind => EntityType.Monster;
    protected override long Row => mRow.configId;

    protected override IEnumerable<int> Habits => [.. Skill.FeaturesOf(mRow.skillIds ?? []), .. mRow.featureId ?? []];

    protected override bool IsFirm => mRow.isEndure || base.IsFirm;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("groupId", mHome.groupId);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("isAppearing", mIsNew);
        extra.Insert("extraAttr", DescribeStrength());
        record.Insert("extra", World.Schema.ToText("MonsterExtraInfo", extra));
    }

    public override SpObject DescribeStrength()
    {
        SpObject attributes = base.DescribeStrength();
        attributes.Insert("speed", Data.coreProp.GetIntProp(PropDefine.speed, false));
        attributes.Insert("monsterType", mRow.monsterType);
        attributes.Insert("fightState", mIsUpset ? 1 : 0);
        return attributes;
    }

    public override void Step(float seconds)
    {
        mIsNew = false;
        if (IsDead)
            return;
        if (IsStill)
        {
            mWalk.Stop();
            return;
        }
        if (Speed == 0)
            mWalk.Stop();
        // Somebody may have stepped into its way.
        if (mFoe is null && mWalk.IsGoing)
            Go(mGoal, mWalk.Speed);
        mWalk.Step(seconds);
        if (mFoe is not null && mSkill is not null)
            Fight(mFoe, mSkill);
        else
            Graze();
    }

    public override void Suffer(Fighter hitter, int damage)
    {
        if (hitter.Leader is Hero hunter)
        {
            hunter.Recovery.Interrupt();
            if (damage > 0)
                mHunters.Add(hunter.Id);
        }
        base.Suffer(hitter.Leader, damage);
        // A blow that was meant for a hero may meet other beasts, too.
        if (IsDead || mFoe is not null || hitter.Leader is not Hero)
            return;
        if (mSkill is not null)
        {
            TurnOn(hitter.Leader);
            return;
        }
        SetUpset(true);
        Rest();
    }

    protected override void Die(Fighter killer)
    {
        base.Die(killer);
        Place place = Place!;
        // All who have helped and are still there. The players whom the server plays stay as they came.
        Hero[] winners = [.. mHunters.Select(place.Find).OfType<Hero>().Where(hero => hero.Player is not null)];
        Drop.Scatter(this, mRow, winners);
        foreach (var (thing, owner) in Loot)
            Theft.GiveBack(this, thing, owner, Array.Find(winners, hero => hero == killer));
        foreach (Hero winner in winners)
        {
            winner.Gain(Level);
            if (winner != killer && killer is Hero { Player: not null } friend)
                Company.Meet(winner, friend);
        }
        World.Schedule.After(Manners.FadeTime, () => place.Leave(this));
        // Nobody comes in the place of one that something else has brought.
        if (!mHome.spawnOnStart)
            return;
        World.Schedule.After(Manners.Absence, () => place.Enter(new Beast(World, mHome)
        {
            Position = Homecoming.Begin(place, mHomePlace),
            mRested = World.Schedule.Now + Homecoming.MOMENT,
        }));
    }

    private void TurnOn(Fighter foe)
    {
        mFoe = foe;
        mReach = Math.Max(Manners.Leash, DistanceTo(mHomePlace) + Manners.Answers);
        mRested = World.Schedule.Now + Manners.Hesitates;
        SetUpset(true);
    }

    /// <summary>Clients let it recover by themselves while it isn't upset.</summary>
    private void SetUpset(bool isUpset)
    {
        if (isUpset == mIsUpset)
            return;
        mIsUpset = isUpset;
        Data.SetFightState(isUpset);
        if (!isUpset)
        {
            Buffs.Take(Manners.Anger);
            mHunters.Clear();
        }
        TellAttributes(("fightState", isUpset ? 1 : 0));
    }

    private void Fight(Fighter foe, Skill skill)
    {
        if (!foe.IsTarget || foe.Data.IsHideState() || foe.Place != Place || DistanceTo(mHomePlace) > mReach)
        {
            mFoe = null;
            mGoal = mHomePlace;
            Rest();
            return;
        }
        if (World.Schedule.Now < mRested)
        {
            Circle(foe, skill);
            return;
        }
        float distance = DistanceTo(foe.Position);
        if (distance > skill.Near || distance < Room.WIDTH && World.Schedule.Now < mRested + Room.PATIENCE)
        {
            mWalk.To(Room.Before(this, foe, skill.Close), Speed);
            return;
        }
        mWalk.Stop();
        if (Adapt(skill) is { } deed)
        {
            Blows.Use(this, deed, foe);
            skill = deed;
        }
        mRested = World.Schedule.Now + Math.Max(skill.Rest, skill.Length);
    }

    /// <summary>Buffs may put another skill in the place of its own, and in another shape it has that one's motions.</summary>
    private Skill? Adapt(Skill skill)
    {
        (int id, int model) = (Buffs.FindStandIn(skill) is > 0 and var other ? other : skill.Id, Buffs.Shape?.modelId ?? Model);
        if (id == skill.Id && model == Model)
            return skill;
        if (!mOthers.TryGetValue((id, model), out Skill? deed))
            mOthers.Add((id, model), deed = Skill.HasMotion(id, model) ? new Skill(id, model, skill) : null);
        return deed;
    }

    /// <summary>Some don't stand still between two blows. A long way round a cliff would lead them out of the fight.</summary>
    private void Circle(Fighter foe, Skill skill)
    {
        if (mRow.circles == 0 || mWalk.IsGoing || World.Schedule.Now < mRested - skill.Rest + Manners.Strikes)
            return;
        Vector3 way = (Position - foe.Position) with { Y = 0 };
        var step = Quaternion.CreateFromAxisAngle(Vector3.UnitY, Manners.Turn);
        Vector3 next = Vector3.Transform(Vector3.Normalize(way + new Vector3(0.01f, 0, 0)), step);
        mWalk.To(Place!.Ground.Walk(Position, foe.Position + next * mRow.circles), Speed);
    }

    private void Graze()
    {
        bool isHome = DistanceTo(mHomePlace) < 2 * Manners.Roam;
        if (mIsUpset && !isHome)
            Go(mHomePlace, Speed);
        if (mWalk.IsGoing)
            Rest();
        if (World.Schedule.Now >= mRecovers)
        {
            SetUpset(false);
            Recover();
        }
        // Whoever steps into it startles it, even while it is upset. Otherwise it stands still until it is calm.
        bool isStartled = !mWalk.IsGoing && !Room.IsFree(this, Place!, Position);
        if ((isStartled || !mIsUpset && World.Schedule.Now >= mRested) && (mRow.grazes || !isHome))
        {
            // Who is startled looks round until there is room.
            for (int tries = isStartled ? STARTLED : 1; tries > 0 && !mWalk.IsGoing; tries--)
            {
                float angle = World.Random.NextSingle() * MathF.Tau;
                float away = mRow.grazes ? World.Random.NextSingle() * Manners.Roam : 0;
                Vector3 next = mHomePlace + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * away;
                if (Room.IsFree(this, Place!, next))
                    Go(next, isHome && !isStartled ? Speed * Manners.Stroll : Speed);
            }
        }
    }

    /// <summary>In peace it walks through nobody, whether he stands or lies there.</summary>
    private void Go(Vector3 place, float speed)
    {
        mGoal = place;
        foreach (Hero hero in Place!.Beings.OfType<Hero>())
            place = Past(hero, Manners.Passes, place);
        mWalk.To(place, speed);
    }

    private void Recover()
    {
        if (IsWell || mRow is not { awayRecover: > 0, awayRecoverInterval: > 0 })
            return;
        mRecovers = World.Schedule.Now + mRow.awayRecoverInterval;
        Life += (int)(mRow.awayRecover * 0.01f * MostLife);
        TellLife();
    }

    /// <summary>It grazes on the spot for a while. What has upset it is forgotten later.</summary>
    private void Rest()
    {
        mRested = World.Schedule.Now + Manners.Pause * (0.5f + World.Random.NextSingle());
        if (mIsUpset)
            mRecovers = World.Schedule.Now + Manners.Calm;
    }
}
