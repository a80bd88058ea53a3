using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>The hero of a role that is being played, by a player or by the server.</summary>
internal class Hero : Fighter
{
    /// <summary>
    /// The distance in metres from which a hero can touch an object, pick up an item or help another hero up. Clients
    /// go nearer, but their heroes may be a step ahead of the server.
    /// </summary>
    public const float REACH = 4;
    private const long FIRST_ID = 1_000_000;
    /// <summary>
    /// The team of all heroes that players control. Heroes of one team see each other even while they hide from
    /// monsters.
    /// </summary>
    private const int TEAM = 1;

    private static readonly PlayerLvConfig mFirstLevelRow = GetLevelRow(1);

    private readonly PlayerConfig mCalling;
    /// <summary>The row of the hero's level in the table "level_attribute".</summary>
    private PlayerLvConfig mLevelRow;
    private readonly SkillBook mSkills;
    /// <summary>
    /// The skills of the monsters into which buffs have transformed the hero, by the monsters' rows.
    /// </summary>
    private readonly Dictionary<int, SkillBook> mSkillsByTransformation = [];
    private Dictionary<string, object?> mAttributes = [];
    /// <summary>
    /// True if the player was last informed that saving fails. Null before the first event, because the client may
    /// still remember an older state.
    /// </summary>
    private bool? mSentSavingFails;

    /// <param name="player">Null for a <see cref="BotHero"/>.</param>
    public Hero(IPlayer? player, World world, Role role) : base(
        world, FIRST_ID + role.Id, new PlayerData(new PlayerCoreData { prof = role.Prof, level = role.Level }))
    {
        Player = player;
        Role = role;
        VisibleEntities = new VisibleEntities(this);
        Movement = new MovementValidator(this);
        Riding = new Riding(this);
        Kestrel = player is null ? null : new Kestrel(this);
        IdleAction = new IdleAction(this);
        Recovery = new Recovery(this);
        Defeat = new Defeat(this);
        mCalling = Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, role.Prof)!;
        mLevelRow = GetLevelRow(role.Level);
        Gear = new(role.Worn);
        Position = FixedPoint.ToVector(role.Position ?? [0, 0, 0]);
        mSkills = new SkillBook([mCalling.normalSkillId, .. mCalling.keyboardSkillIds ?? []], ModelId);
        Data.Init();
        Data.coreProp.SetProp(PropDefine.speed, mCalling.base_speed);
        ApplyAttributes(DescribeAttributes());
        Heal();
    }

    public IPlayer? Player { get; }
    public Role Role { get; }
    public VisibleEntities VisibleEntities { get; }

    /// <summary>The skills that the hero can use now: its own, or those of the monster that a buff has made of it.</summary>
    public SkillBook Skills
    {
        get
        {
            if (Buffs.Transformation is not { } monster)
                return mSkills;
            if (!mSkillsByTransformation.TryGetValue(monster.configId, out SkillBook? skills))
            {
                skills = new SkillBook(monster.skillIds ?? [], monster.modelId);
                mSkillsByTransformation.Add(monster.configId, skills);
            }
            return skills;
        }
    }

    public MovementValidator Movement { get; }
    public Riding Riding { get; }
    /// <summary>The hero's kestrel, a bird that fights for it; null if the server controls the hero.</summary>
    public Kestrel? Kestrel { get; }
    /// <summary>The number of items that monsters have dropped for the hero.</summary>
    public int DroppedItemCount { get; set; }
    public RecentFriends RecentFriends => Role.RecentFriends;
    public IdleAction IdleAction { get; }
    public Recovery Recovery { get; }
    public Defeat Defeat { get; }
    /// <summary>Limits the chat messages that the player receives.</summary>
    public TokenBucket ChatReceiveLimit { get; } = new(ChatRequests.RECEIVE_BURST);

    /// <summary>
    /// The place that the hero has entered last, or that its client is loading; null before the first place.
    /// </summary>
    public Place? Destination { get; set; }

    /// <summary>True if the hero's client is loading a new place.</summary>
    public bool IsLoadingPlace => Place is null && Destination is not null;

    public Gear Gear { get; private set; }

    public override int ModelId => mCalling.modelId;

    public override float DamageFactor => (float)Attack / mFirstLevelRow.base_atk;
    public override string Name => Role.Name;
    public override int Level => Role.Level;

    public override float Speed
    {
        get
        {
            if (Data.isStunnedOrFrozen || Data.isRooted)
                return 0;
            // A horse makes the hero faster, but not the change that comes from buffs.
            float ownSpeed = Data.propertyData.GetFloatProp(PropDefine.speed, withVariation: false);
            float changeByBuffs = Data.propertyData.GetVar(PropDefine.speed);
            return Math.Max(0, ownSpeed * Riding.SpeedFactor + changeByBuffs);
        }
    }

    /// <summary>The speed at which a skill moves the hero now, in metres per second; 0 if no skill moves it.</summary>
    public float SkillSpeed => Data.isStunnedOrFrozen ? 0 : Skills.GetMovementSpeed(World.Schedule.Now);

    public override bool CanBeHit => base.CanBeHit && !Defeat.IsGhost;
    public override Vector3 VisiblePosition => Defeat.BodyPosition ?? base.VisiblePosition;
    public override bool IsVisible => !Defeat.IsGhost;

    /// <summary>True if the hero can sit on a horse now.</summary>
    public bool CanRide => CanAct && Buffs.Transformation is null;

    /// <summary>The hero's attack value, which depends on its level and on what it wears.</summary>
    private int Attack => mLevelRow.base_atk + Gear.Attack;

    protected override int Kind => EntityType.Player;
    protected override long ConfigId => Role.Prof;
    protected override IEnumerable<int> Features => Skill.GetFeatures(mSkills.All.Select(skill => skill.Id));

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("prof", Role.Prof);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("magicalList", Role.DescribeWornItems());
        extra.Insert("extraAttr", DescribeAttributes());
        record.Insert("extra", World.Schema.EncodeAsText("PlayerExtraInfo", extra));
    }

    public override SpObject DescribeAttributes()
    {
        SpObject attributes = DescribeLevelAttributes();
        attributes.Insert("isSoul", 0);
        // Other players see the body of the hero instead of its ghost.
        if (Defeat.IsGhost)
            attributes.Insert("hp", 0);
        attributes.Insert("pkMode", (int)PkMode.Peace);
        attributes.Insert("teamId", Player is null ? 0 : TEAM);
        Riding.AddAttributes(attributes);
        IdleAction.AddAttributes(attributes);
        return attributes;
    }

    /// <summary>Returns the attributes that depend on the hero's level and on what it wears.</summary>
    private SpObject DescribeLevelAttributes()
    {
        SpObject attributes = base.DescribeAttributes();
        attributes.Insert("exp", Role.Experience);
        attributes.Insert("atk", Attack);
        attributes.Insert("def", mLevelRow.base_def);
        attributes.Insert("sunder", mLevelRow.base_sunder);
        return attributes;
    }

    /// <summary>
    /// Copies attributes into the hero's data. Only a new hero can use those from <see cref="DescribeAttributes"/>:
    /// they are made for other players, and describe a ghost as dead.
    /// </summary>
    private void ApplyAttributes(SpObject attributes)
    {
        // Insert the highest health without the effect of buffs, because the data add that effect themselves.
        attributes.Insert("hpMax", mLevelRow.base_hpMax + Gear.Health);
        ProtoHelper.Convert2PropDic(attributes.AsTable(), ref mAttributes);
        attributes.DestroyObj();
        Data.ParseProp(mAttributes);
    }

    /// <summary>
    /// Puts an item on the hero. All players who see the hero are informed, and the item is saved with the role.
    /// </summary>
    /// <param name="item">The item, as a row of "magical_list".</param>
    public void Wear(int item)
    {
        Role.Had = [.. Role.Had.Union(Role.Worn).Union([item])];
        Role.Worn = Items.PutOn(Role.Worn, item);
        Place?.SendToViewers(this, AOIType.ChangeEffectList, record => record.Insert("magicalList", Role.DescribeWornItems()));
        Gear = new(Role.Worn);
        ApplyAttributes(DescribeLevelAttributes());
        SendAttributes(("hpMax", MaxHealth));
        // The hero's own client also uses these values in the next place.
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("hpMax", MaxHealth);
        attributes.Insert("atk", Attack);
        SendToPlayer(PushType.PropsSync, record => record.Insert("extraAttr", attributes));
    }

    /// <summary>
    /// Adds experience to the hero. Only the hero's own player is informed, except at a new level: then everybody
    /// nearby is informed, and the hero gets all its health back.
    /// </summary>
    public void AddExperience(int experience)
    {
        int oldLevel = Level;
        Role.Experience += experience;
        if (Level == oldLevel)
        {
            SpObject attributes = ProtoHelper.GetObj();
            attributes.Insert("exp", Role.Experience);
            SendToPlayer(PushType.PropsSync, record => record.Insert("extraAttr", attributes));
            return;
        }
        mLevelRow = GetLevelRow(Level);
        ApplyAttributes(DescribeLevelAttributes());
        if (CanBeHit)
            Heal();
        SendAttributes(("level", Level), ("hpMax", MaxHealth));
        SendHealth();
        // This event makes the client announce the new level. The client also uses all of its values in the next
        // place, so include them.
        SendToPlayer(PushType.PropsSync, record => record.Insert("extraAttr", DescribeLevelAttributes()));
        Place?.SendToViewers(this, ScriptEvent.Risen, record =>
        {
            record.Insert("eid", Id);
            record.Insert("level", Level);
        });
    }

    /// <summary>
    /// Restores a part of the hero's full health. Nothing happens in a place where the hero is alone, because its client
    /// does it there.
    /// </summary>
    public void RestoreHealth(float part)
    {
        if (Place is { IsPrivate: true })
            return;
        Health += (int)(part * MaxHealth);
        SendHealth();
    }

    /// <summary>Sends an event to the hero's player, if it has one.</summary>
    public void SendToPlayer(byte[] record) => Player?.QueueEvent(record);

    /// <summary>Sends the hero's player an event about the hero.</summary>
    /// <param name="fill">
    /// Fills the event's record. The record's type in the schemas has the same name as the kind of event.
    /// </param>
    public void SendToPlayer(AOIType kind, Action<SpObject> fill) => SendToPlayer(World.Schema.CreateAoiEvent(kind, Id, fill));

    public void SendToPlayer(PushType kind, Action<SpObject> fill) => SendToPlayer(World.Schema.CreatePushEvent(kind, fill));

    /// <summary>
    /// Informs the player when saving begins to fail, and when it works again. The player can then do something about
    /// it before progress is lost.
    /// </summary>
    public void SendSavingState(bool fails)
    {
        if (fails == mSentSavingFails)
            return;
        mSentSavingFails = fails;
        SendToPlayer(World.Schema.CreatePushEvent(ScriptEvent.Saving, record => record.Insert("fails", fails)));
    }

    public override void FlyFromHit(BeHitFlyParams flight)
    {
        if (CanBeHit && !IsImmovable)
        {
            Riding.GetOff();
            Movement.OnThrown(flight.duration);
        }
        base.FlyFromHit(flight);
    }

    /// <summary>
    /// Copies the hero's position into its role, so that the position is saved. Nothing happens before the hero has
    /// entered its first place.
    /// </summary>
    public void SavePosition()
    {
        if (Destination is not null)
            Role.Position = FixedPoint.From(Position);
    }

    /// <summary>Informs friends in all places how a fight of the hero has ended.</summary>
    public void SendFightResult(ScriptEvent result) => World.SendToFriends(this, result, record =>
    {
        record.Insert("eid", Id);
        record.Insert("name", Name);
    });

    public override void Step(float seconds)
    {
        Riding.Step();
        Recovery.Step();
    }

    public override void TakeDamage(Fighter attacker, int damage)
    {
        IdleAction.Stop();
        Recovery.Interrupt();
        base.TakeDamage(attacker, damage);
    }

    public override void OnBuffActivated()
    {
        if (!CanRide)
            Riding.GetOff();
    }

    protected override void Die(Fighter killer)
    {
        Riding.GetOff();
        base.Die(killer);
        SendFightResult(ScriptEvent.Fell);
        Defeat.Start();
    }

    private static PlayerLvConfig GetLevelRow(int level) => Tables.Find<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, level)!;
}
