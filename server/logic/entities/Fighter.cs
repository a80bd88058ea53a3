using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>An entity that can attack and be attacked.</summary>
internal abstract class Fighter : WorldEntity
{
    /// <summary>Seconds that an entity needs to get up after a hit has thrown it.</summary>
    private const float GET_UP_TIME = 1.6f;

    /// <summary>
    /// The directions that are tried when a hit throws an entity, as angles in radians. 0 is straight ahead or back.
    /// The first direction with enough ground is used.
    /// </summary>
    private static readonly float[] mThrowAngles = [0, 0.8f, -0.8f, 1.6f, -1.6f];

    /// <summary>The health and the highest health that were last sent to the players.</summary>
    private (int Health, int Max) mSentHealth;
    /// <summary>The time at which the entity can act again after a hit has lifted or thrown it.</summary>
    private double mStandUpTime = double.NegativeInfinity;

    /// <param name="data">Empty data for this kind of entity.</param>
    protected Fighter(World world, long id, FightData data) : base(id)
    {
        World = world;
        Data = data;
        data.id = id;
        data.coreData.etype = Kind;
        data.coreData.mode = EntityMode.SINGLE;
        data.scene = new FighterScene(this);
        data.Create();
        data.coreProp.SetUseLocal(true);
        Buffs = new BuffBook(this);
        PositionSync = new PositionSync(this);
    }

    public World World { get; }
    public BuffBook Buffs { get; }
    public PositionSync PositionSync { get; }

    /// <summary>
    /// The entity's health, its buffs and its features, which follow the rules of the tables. Clients use the same
    /// classes.
    /// </summary>
    public FightData Data { get; }

    /// <summary>The ID of the entity's model, which decides how the entity moves when it uses a skill.</summary>
    public abstract int ModelId { get; }

    /// <summary>The highest health that the entity can have with its current buffs.</summary>
    public int MaxHealth => int.CreateSaturating(Data.propertyData.GetLongWithVariation(PropDefine.hpMax));

    public int Health
    {
        get => int.CreateSaturating(Data.propertyData.GetLongProp(PropDefine.hp));
        set
        {
            Data.propertyData.SetProp(PropDefine.hp, (long)Math.Max(0, value));
            Data.isDead = IsDead;
            Data.stateData.state = IsDead ? State.DIE : State.STAND;
            // Code that sets the health also sends it if players have to know, so UpdateData doesn't send it again.
            mSentHealth = (Health, MaxHealth);
        }
    }

    public bool IsDead => Data.IsOutOfHealth();

    /// <summary>True if the entity has all its health.</summary>
    public bool HasFullHealth => Health >= MaxHealth;

    /// <summary>
    /// The entity's walking speed in metres per second; 0 if it can't walk, or if only the clients move it.
    /// </summary>
    public virtual float Speed => 0;

    /// <summary>
    /// The entity that is responsible for this entity's attacks: the hero if this is a pet, otherwise the entity
    /// itself.
    /// </summary>
    public virtual Fighter Owner => this;

    /// <summary>True if attacks can hit the entity now.</summary>
    public virtual bool CanBeHit => Place is not null && !IsDead;

    /// <summary>
    /// True if the entity can't do anything now, because it is stunned, frozen, in the air or on the ground.
    /// </summary>
    public bool IsDisabled => Data.isStunnedOrFrozen || World.Schedule.Now < mStandUpTime;

    /// <summary>True if the entity can attack or do something else now.</summary>
    public bool CanAct => CanBeHit && !IsDisabled;

    /// <summary>The entity's damage compared with that of a hero of the first level, as a factor.</summary>
    public virtual float DamageFactor => 1;

    /// <summary>Returns whether this entity may attack another one.</summary>
    public bool IsEnemy(Fighter other) => Data.IsEnemy(other.Data) && other is not Hero { Defeat.IsSafe: true };

    /// <summary>
    /// The entity's features, as rows of the table "feature". A feature is an effect that starts by itself, for example
    /// when the entity is hit.
    /// </summary>
    protected abstract IEnumerable<int> Features { get; }

    /// <summary>
    /// Starts all features of the entity again in a new place, as clients do. Some features take effect at once, on the
    /// entity itself or on others nearby.
    /// </summary>
    public void RestartFeatures() => Data.featureData.InitList([.. Features]);

    /// <summary>Reduces the entity's health when a hit lands. An entity without health dies.</summary>
    public virtual void TakeDamage(Fighter attacker, int damage)
    {
        if (!CanBeHit || damage == 0)
            return;
        Health -= damage;
        SendHealth();
        if (IsDead)
            Die(attacker);
    }

    /// <summary>True if hits can't move the entity.</summary>
    protected virtual bool IsImmovable => Data.isImmovable;

    /// <summary>
    /// Keeps the entity from acting for some seconds, because a hit has lifted or thrown it. Nothing happens to a
    /// player's hero, because its client decides when the hero can act again.
    /// </summary>
    public void KnockDownUnlessPlayer(float seconds)
    {
        if (this is not Hero { Player: not null } && !IsImmovable)
            mStandUpTime = World.Schedule.Now + seconds;
    }

    public void Heal() => Health = int.MaxValue;

    /// <summary>
    /// Lets the entity fly through the air, because a hit has thrown it. If there isn't enough ground behind the entity, it
    /// flies to the side.
    /// </summary>
    public virtual void FlyFromHit(BeHitFlyParams flight)
    {
        if (!CanBeHit || IsImmovable)
            return;
        KnockDownUnlessPlayer(flight.duration + GET_UP_TIME);
        PositionSync.WaitForFlight(flight.duration);
        Vector3 start = Position;
        Position = FindLandingPosition(flight.dis);
        // The entity flies backwards, so it looks to the position where the flight began.
        TurnTo(start);
        Place!.SendToViewers(this, AOIType.EntityFly, record =>
        {
            record.InsertVector("pos", Position);
            record.Insert("duration", FixedPoint.From(flight.duration));
        });
    }

    /// <summary>
    /// Returns the position at which the entity lands when a hit throws it. This is its current position if there isn't
    /// enough ground in any direction.
    /// </summary>
    /// <param name="distance">The length of the flight in metres; negative if the entity flies backwards.</param>
    private Vector3 FindLandingPosition(float distance)
    {
        foreach (float angle in mThrowAngles)
        {
            Vector3 offset = Vector3.Transform(Forward, Quaternion.CreateFromAxisAngle(Vector3.UnitY, angle)) * distance;
            Vector3 end = Place!.Ground.WalkStraight(Position, Position + offset);
            if (GetHorizontalDistance(end) > Math.Abs(distance) / 2)
                return end;
        }
        return Position;
    }

    /// <summary>Moves the entity as far as its skill does. Clients show this movement without an event.</summary>
    public void MoveWithSkill(OffsetStruct movement)
    {
        Vector3 offset = MathHelper.ToVector3(movement.offset);
        PositionSync.WaitForFlight(movement.duration);
        var right = new Vector3(Forward.Z, 0, -Forward.X);
        Position = Place!.Ground.WalkStraight(Position, Position + offset.X * right + offset.Z * Forward);
    }

    /// <summary>Advances the entity's buffs and features, and sends its health if they have changed it.</summary>
    public void UpdateData()
    {
        Data.coreData.position = Position;
        Data.Loop();
        if (mSentHealth != (Health, MaxHealth))
            SendHealth();
    }

    /// <summary>Triggers those features of the entity that react to the use of a skill.</summary>
    public void TriggerSkillFeatures(Skill skill)
    {
        Data.aoiSkillData.skillID = skill.Id;
        Data.aoiSkillData.skillType = skill.Type;
        Data.featureData.Trigger(FeaTriggerType.BEFORE_USE_SKILL, Data, targets: null);
        Data.featureData.Trigger(FeaTriggerType.USE_SKILL, Data, targets: null);
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("buffs", Buffs.Describe());
    }

    /// <summary>
    /// Returns the entity's attributes, such as its level and its health, in the form that messages use.
    /// </summary>
    public virtual SpObject DescribeAttributes()
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("level", Level);
        attributes.Insert("hp", Health);
        attributes.Insert("hpMax", MaxHealth);
        return attributes;
    }

    /// <summary>Called when a buff of the entity begins to take effect.</summary>
    public virtual void OnBuffActivated()
    {
    }

    protected virtual void Die(Fighter killer) =>
        Place?.SendToViewers(this, AOIType.EntityDie, record => record.Insert("isSoul", 0));

    /// <summary>
    /// Sends the entity's health to all players who see the entity. For a ghost, nothing is sent, because others see only
    /// its body.
    /// </summary>
    public void SendHealth()
    {
        mSentHealth = (Health, MaxHealth);
        if (IsVisible)
            Place?.SendToViewers(this, AOIType.EntityHp, record =>
            {
                record.Insert("hpMax", MaxHealth);
                record.Insert("hp", Health);
            });
    }

    /// <summary>Sends changed attributes to all players who see the entity.</summary>
    protected void SendAttributes(params (string Name, int Value)[] changed) => SendAttributes(attributes =>
    {
        foreach (var (name, value) in changed)
            attributes.Insert(name, value);
    });

    /// <param name="fill">Adds the changed attributes to an empty record.</param>
    public void SendAttributes(Action<SpObject> fill) => Place?.SendToViewers(this, AOIType.EntityInfoChanged, record =>
    {
        SpObject attributes = ProtoHelper.GetObj();
        fill(attributes);
        record.Insert("extraAttr", attributes);
    });
}
