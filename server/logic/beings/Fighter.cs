using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Somebody who strikes and can be struck.</summary>
internal abstract class Fighter : Being
{
    /// <summary>Seconds for which he lies where he was thrown, and gets up.</summary>
    private const float GETS_UP = 1.6f;

    /// <summary>Ways in which he can be thrown, in radians from the straight one.</summary>
    private static readonly float[] mThrows = [0, 0.8f, -0.8f, 1.6f, -1.6f];

    /// <summary>As others know it.</summary>
    private (int Life, int Most) mTold;
    /// <summary>When he stands on his feet again.</summary>
    private double mUp = double.NegativeInfinity;

    /// <param name="data">Those of his kind.</param>
    protected Fighter(World world, long id, FightData data) : base(id)
    {
        World = world;
        Data = data;
        (data.id, data.coreData.etype, data.coreData.mode) = (id, Kind, EntityMode.SINGLE);
        data.scene = new FighterScene(this);
        data.Create();
        data.coreProp.SetUseLocal(true);
        Buffs = new BuffBook(this);
        Standing = new Standing(this);
    }

    public World World { get; }
    public BuffBook Buffs { get; }
    public Standing Standing { get; }

    /// <summary>What he has by the rules of the tables: his life, his buffs and what he does by himself.</summary>
    public FightData Data { get; }

    /// <summary>The row of the model whose motions he has.</summary>
    public abstract int Model { get; }

    /// <summary>In the shape that he has, with what his buffs add to it.</summary>
    public int MostLife => int.CreateSaturating(Data.propertyData.GetLongTotal(PropDefine.hpMax));

    public int Life
    {
        get => int.CreateSaturating(Data.propertyData.GetLongProp(PropDefine.hp));
        set
        {
            Data.propertyData.SetProp(PropDefine.hp, (long)Math.Max(0, value));
            Data.isDead = IsDead;
            Data.stateData.state = IsDead ? State.DIE : State.STAND;
            mTold = (Life, MostLife);
        }
    }

    public bool IsDead => Data.IsDying();

    /// <summary>He has all the life that he can have.</summary>
    public bool IsWell => Life >= MostLife;

    /// <summary>Metres a second at which he walks; 0 for whom clients lead.</summary>
    public virtual float Speed => 0;

    /// <summary>Who answers for what he does.</summary>
    public virtual Fighter Leader => this;

    /// <summary>Somebody whom blows can meet now.</summary>
    public virtual bool IsTarget => Place is not null && !IsDead;

    /// <summary>Stunned, frozen, in the air or on the ground: he can do nothing.</summary>
    public bool IsStill => Data.isHeld || World.Schedule.Now < mUp;

    /// <summary>He can strike, or do something else.</summary>
    public bool CanAct => IsTarget && !IsStill;

    /// <summary>By how much his blows are heavier than a beginner's.</summary>
    public virtual float Strength => 1;

    /// <summary>He may strike at that one.</summary>
    public bool IsFoe(Fighter other) => Data.IsEnemy(other.Data) && other is not Hero { Defeat.IsSpared: true };

    /// <summary>What he does by himself, by the rows of "feature".</summary>
    protected abstract IEnumerable<int> Habits { get; }

    /// <summary>
    /// He is in another place, and all that begins anew, as on clients. Some of it he does at once, to himself or to who is near.
    /// </summary>
    public void BeginAnew() => Data.featureData.InitList([.. Habits]);

    /// <summary>A blow has landed.</summary>
    public virtual void Suffer(Fighter hitter, int damage)
    {
        if (!IsTarget || damage == 0)
            return;
        Life -= damage;
        TellLife();
        if (IsDead)
            Die(hitter);
    }

    /// <summary>No blow moves him.</summary>
    protected virtual bool IsFirm => Data.isFirm;

    /// <summary>A blow has lifted or thrown him, and he lies there for a while. Clients know when their own heroes get up.</summary>
    public void LoseGround(float seconds)
    {
        if (this is not Hero { Player: not null } && !IsFirm)
            mUp = World.Schedule.Now + seconds;
    }

    public void Heal() => Life = int.MaxValue;

    /// <summary>A blow throws him through the air, as far as there is ground: aside, if there is none behind him.</summary>
    public virtual void Throw(BeHitFlyParams way)
    {
        if (!IsTarget || IsFirm)
            return;
        LoseGround(way.duration + GETS_UP);
        Standing.Fly(way.duration);
        Vector3 start = Position;
        Position = mThrows
            .Select(turn => Vector3.Transform(Forward, Quaternion.CreateFromAxisAngle(Vector3.UnitY, turn)) * way.dis)
            .Select(flight => Place!.Ground.Reach(Position, Position + flight))
            .FirstOrDefault(end => DistanceTo(end) > Math.Abs(way.dis) / 2, Position);
        // He flies backwards.
        Face(start);
        Place!.Tell(this, AOIType.EntityFly, record =>
        {
            record.InsertVector("pos", Position);
            record.Insert("duration", Hundredths.From(way.duration));
        });
    }

    /// <summary>The motion of a skill takes him along, as clients see by themselves.</summary>
    public void Leap(OffsetStruct way)
    {
        Vector3 offset = MathHelper.ToVector3(way.offset);
        Standing.Fly(way.duration);
        Position = Place!.Ground.Reach(Position, Position + offset.X * new Vector3(Forward.Z, 0, -Forward.X) + offset.Z * Forward);
    }

    /// <summary>His buffs take their course, and he does what he does by himself.</summary>
    public void StepData()
    {
        Data.coreData.position = Position;
        Data.Loop();
        if (mTold != (Life, MostLife))
            TellLife();
    }

    /// <summary>A skill of his begins.</summary>
    public void BeginSkill(Skill skill)
    {
        (Data.aoiSkillData.skillID, Data.aoiSkillData.skillType) = (skill.Id, skill.Type);
        Data.featureData.Trigger(FeaTriggerType.BEFORE_USE_SKILL, Data, null);
        Data.featureData.Trigger(FeaTriggerType.USE_SKILL, Data, null);
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("buffs", Buffs.Describe());
    }

    /// <summary>His attributes, as messages have them.</summary>
    public virtual SpObject DescribeStrength()
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("level", Level);
        attributes.Insert("hp", Life);
        attributes.Insert("hpMax", MostLife);
        return attributes;
    }

    /// <summary>He has got a buff.</summary>
    public virtual void OnGiven()
    {
    }

    protected virtual void Die(Fighter killer)
    {
        Place?.Tell(this, AOIType.EntityDie, record => record.Insert("isSoul", 0));
    }

    /// <summary>With all that buffs do to it. Nobody hears of a shade's: for others he lies there without any.</summary>
    public void TellLife()
    {
        mTold = (Life, MostLife);
        if (IsWatched)
            Place?.Tell(this, AOIType.EntityHp, record =>
            {
                record.Insert("hpMax", MostLife);
                record.Insert("hp", Life);
            });
    }

    /// <summary>Tells of attributes that have changed.</summary>
    protected void TellAttributes(params (string Name, int Value)[] changed) => TellAttributes(attributes =>
    {
        foreach (var (name, value) in changed)
            attributes.Insert(name, value);
    });

    /// <param name="fill">Fills in those that have changed.</param>
    public void TellAttributes(Action<SpObject> fill) => Place?.Tell(this, AOIType.EntityInfoChanged, record =>
    {
        SpObject attributes = ProtoHelper.GetObj();
        fill(attributes);
        record.Insert("extraAttr", attributes);
    });
}
