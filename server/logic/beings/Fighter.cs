using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Somebody who strikes and can be struck.</summary>
internal abstract class Fighter : Being
{
    private int mLife;
    /// <summary>When he stands on his feet again.</summary>
    private double mUp = double.NegativeInfinity;

    protected Fighter(World world, long id) : base(id)
    {
        World = world;
        Buffs = new BuffBook(this);
        Standing = new Standing(this);
    }

    public World World { get; }
    public BuffBook Buffs { get; }
    public Standing Standing { get; }
    public abstract FeatureBook Features { get; }

    /// <summary>The row of the model whose motions he has.</summary>
    public abstract int Model { get; }

    public abstract int MostLife { get; }

    public int Life
    {
        get => mLife;
        set => mLife = Math.Clamp(value, 0, MostLife);
    }

    public bool IsDead => Life == 0;

    public virtual bool IsFighting => true;

    /// <summary>Metres a second at which he walks; 0 for whom clients lead.</summary>
    public virtual float Speed => 0;

    /// <summary>Who answers for what he does.</summary>
    public virtual Fighter Leader => this;

    /// <summary>Somebody whom blows can meet now.</summary>
    public virtual bool IsTarget => Place is not null && !IsDead;

    /// <summary>Stunned, frozen, in the air or on the ground: he can do nothing.</summary>
    public bool IsStill => Buffs.IsStill || World.Schedule.Now < mUp;

    /// <summary>He can strike, or do something else.</summary>
    public bool CanAct => IsTarget && !IsStill;

    /// <summary>By how much his blows are heavier than a beginner's.</summary>
    public virtual float Strength => 1;

    /// <summary>Ten-thousandths of his life that a blow costs him.</summary>
    protected virtual int CostOfBlow => DamageHelper.USUAL_SHARE;

    /// <summary>They strike at one another.</summary>
    public abstract bool IsFoe(Fighter other);

    /// <summary>The same as where a client plays alone.</summary>
    public int DrawDamage() =>
        DamageHelper.CalcDamage(MostLife, CostOfBlow, World.Random.Next(DamageHelper.MAX_CHANCE));

    /// <summary>A blow has landed.</summary>
    public virtual void Suffer(Fighter hitter, int damage)
    {
        if (!IsTarget || damage == 0)
            return;
        Life -= damage;
        TellLife();
        Buffs.TakeAll(buff => buff.isRemoveBeHit);
        if (IsDead)
            Die(hitter);
    }

    /// <summary>A blow has lifted or thrown him, and he lies there for a while. Clients know when their own heroes get up.</summary>
    public void LoseGround(float seconds)
    {
        if (this is not Hero { Player: not null })
            mUp = World.Schedule.Now + seconds;
    }

    /// <summary>One of his properties, by the name that formulas call it, without what buffs add.</summary>
    public virtual float GetFigure(string name) => name switch
    {
        PropDefine.hp => Life,
        PropDefine.hpMax => MostLife,
        _ => throw new InvalidDataException($"nobody has \"{name}\" here"),
    };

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
        Buffs.TakeAll(buff => buff.isRemovePropertyZero == PropDefine.hp);
        Place?.Tell(this, AOIType.EntityDie, record => record.Insert("isSoul", 0));
    }

    public void TellLife() => Place?.Tell(this, AOIType.EntityHp, record =>
    {
        record.Insert("hpMax", MostLife);
        record.Insert("hp", Life);
    });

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
