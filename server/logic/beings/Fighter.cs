using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Somebody who strikes and can be struck.</summary>
internal abstract class Fighter(World world, long id) : Being(id)
{
    private int mLife;

    public World World => world;

    /// <summary>The row of the model whose motions he has.</summary>
    public abstract int Model { get; }

    public abstract int MostLife { get; }

    public int Life
    {
        get => mLife;
        protected set => mLife = Math.Clamp(value, 0, MostLife);
    }

    public bool IsDead => Life == 0;

    /// <summary>Somebody whom blows can meet now.</summary>
    public virtual bool IsTarget => Place is not null && !IsDead;

    /// <summary>Ten-thousandths of his life that a blow costs him.</summary>
    protected virtual int CostOfBlow => DamageHelper.USUAL_SHARE;

    /// <summary>They strike at one another.</summary>
    public abstract bool IsFoe(Fighter other);

    /// <summary>The same as where a client plays alone.</summary>
    public int DrawDamage() =>
        DamageHelper.CalcDamage(MostLife, CostOfBlow, world.Random.Next(DamageHelper.MAX_CHANCE));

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

    /// <summary>His attributes, as messages have them.</summary>
    public virtual SpObject DescribeStrength()
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("level", Level);
        attributes.Insert("hp", Life);
        attributes.Insert("hpMax", MostLife);
        return attributes;
    }

    protected virtual void Die(Fighter killer) => Place?.Tell(this, AOIType.EntityDie, record => record.Insert("isSoul", 0));

    protected void TellLife() => Place?.Tell(this, AOIType.EntityHp, record =>
    {
        record.Insert("hpMax", MostLife);
        record.Insert("hp", Life);
    });

    /// <summary>Tells of attributes that have changed.</summary>
    protected void TellAttributes(params (string Name, int Value)[] changed) =>
        Place?.Tell(this, AOIType.EntityInfoChanged, record =>
        {
            SpObject attributes = ProtoHelper.GetObj();
            foreach (var (name, value) in changed)
                attributes.Insert(name, value);
            record.Insert("extraAttr", attributes);
        });
}
