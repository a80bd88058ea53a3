using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>A role that is being played, mostly by a player.</summary>
internal class Hero : Fighter
{
    /// <summary>Metres from which he can touch, take or help up. Clients go nearer than that, but may be a step ahead.</summary>
    public const float REACH = 4;
    private const long FIRST_ID = 1_000_000;
    /// <summary>All players are friends: who hides from beasts is still seen by them.</summary>
    private const int TEAM = 1;

    private static readonly PlayerLvConfig mBeginner = StrengthAt(1);

    private readonly PlayerConfig mCalling;
    /// <summary>The row of his level.</summary>
    private PlayerLvConfig mStrength;
    private readonly SkillBook mSkills;
    /// <summary>By the rows of the beasts whose shapes he has had.</summary>
    private readonly Dictionary<int, SkillBook> mShapeSkills = [];
    private Dictionary<string, object?> mFigures = [];
    /// <summary>As his player has heard last; null for who has just come, and may still know of another time.</summary>
    private bool? mIsUnsaved;

    /// <param name="player">Null for a <see cref="Stranger"/>.</param>
    public Hero(IPlayer? player, World world, Role role) : base(
        world, FIRST_ID + role.Id, new PlayerData(new PlayerCoreData { prof = role.Prof, level = role.Level }))
    {
        Player = player;
        Role = role;
        Sight = new Sight(this);
        Steps = new Steps(this);
        Saddle = new Saddle(this);
        Kestrel = player is null ? null : new Kestrel(this);
        Pastime = new Pastime(this);
        Recovery = new Recovery(this);
        Defeat = new Defeat(this);
        mCalling = Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, role.Prof)!;
        mStrength = StrengthAt(role.Level);
        Gear = new(role.Worn);
        Position = Hundredths.ToVector(role.Position ?? [0, 0, 0]);
        mSkills = new SkillBook([mCalling.normalSkillId, .. mCalling.keyboardSkillIds ?? []], Model);
        Data.Init();
        Data.coreProp.SetProp(PropDefine.speed, mCalling.base_speed);
        Learn(DescribeStrength());
        Heal();
    }

    public IPlayer? Player { get; }
    public Role Role { get; }
    public Sight Sight { get; }

    /// <summary>In another shape he does what its beasts can do.</summary>
    public SkillBook Skills
    {
        get
        {
            if (Buffs.Shape is not { } beast)
                return mSkills;
            if (!mShapeSkills.TryGetValue(beast.configId, out SkillBook? skills))
                mShapeSkills.Add(beast.configId, skills = new(beast.skillIds ?? [], beast.modelId));
            return skills;
        }
    }

    public Steps Steps { get; }
    public Saddle Saddle { get; }
    /// <summary>Those of players have one.</summary>
    public Kestrel? Kestrel { get; }
    /// <summary>How many things beasts have left behind for him.</summary>
    public int Finds { get; set; }
    public Company Company => Role.Company;
    public Pastime Pastime { get; }
    public Recovery Recovery { get; }
    public Defeat Defeat { get; }
    /// <summary>Messages of others.</summary>
    public Allowance Reading { get; } = new(TalkRequests.MOST_READ);

    /// <summary>The place for which he has set out last.</summary>
    public Place? Destination { get; set; }

    /// <summary>His client loads the place to which he goes.</summary>
    public bool IsUnderway => Place is null && Destination is not null;

    public Gear Gear { get; private set; }

    public override int Model => mCalling.modelId;

    public override float Strength => (float)Attack / mBeginner.base_atk;
    public override string Name => Role.Name;
    public override int Level => Role.Level;

    public override float Speed => Data.isHeld || Data.isRooted
        ? 0
        : Math.Max(0, Data.propertyData.GetFloatProp(PropDefine.speed, false) * Saddle.Haste + Data.propertyData.GetVar(PropDefine.speed));

    /// <summary>Metres a second at which a skill leads him now; 0 while he goes by himself.</summary>
    public float SkillSpeed => Data.isHeld ? 0 : Skills.SpeedAt(World.Schedule.Now);

    public override bool IsTarget => base.IsTarget && !Defeat.IsShade;
    public override Vector3 Seen => Defeat.Body ?? base.Seen;
    public override bool IsWatched => !Defeat.IsShade;

    /// <summary>A horse carries him.</summary>
    public bool CanSit => CanAct && Buffs.Shape is null;

    /// <summary>By his level and what he wears.</summary>
    private int Attack => mStrength.base_atk + Gear.Attack;

    protected override int Kind => EntityType.Player;
    protected override long Row => Role.Prof;
    protected override IEnumerable<int> Habits => Skill.FeaturesOf(mSkills.All.Select(skill => skill.Id));

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        record.Insert("prof", Role.Prof);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("magicalList", Role.DescribeLooks());
        extra.Insert("extraAttr", DescribeStrength());
        record.Insert("extra", World.Schema.ToText("PlayerExtraInfo", extra));
    }

    public override SpObject DescribeStrength()
    {
        SpObject attributes = DescribeLevel();
        attributes.Insert("isSoul", 0);
        if (Defeat.IsShade)
            attributes.Insert("hp", 0);
        attributes.Insert("pkMode", (int)PkMode.Peace);
        attributes.Insert("teamId", Player is null ? 0 : TEAM);
        Saddle.Describe(attributes);
        Pastime.Describe(attributes);
        return attributes;
    }

    /// <summary>What he owes to his level and to what he wears.</summary>
    private SpObject DescribeLevel()
    {
        SpObject attributes = base.DescribeStrength();
        attributes.Insert("exp", Role.Experience);
        attributes.Insert("atk", Attack);
        attributes.Insert("def", mStrength.base_def);
        attributes.Insert("sunder", mStrength.base_sunder);
        return attributes;
    }

    /// <summary>His data take in what has changed, but not what others think of him: a shade lives, and they see it lie there.</summary>
    private void Learn(SpObject strength)
    {
        // Without what buffs add: his data count that by themselves.
        strength.Insert("hpMax", mStrength.base_hpMax + Gear.Life);
        ProtoHelper.Convert2PropDic(strength.AsTable(), ref mFigures);
        strength.DestroyObj();
        Data.ParseProp(mFigures);
    }

    /// <summary>Puts something on, by its row in "magical_list". Everybody sees it, today and whenever he comes again.</summary>
    public void Wear(int item)
    {
        Role.Had = [.. Role.Had.Union(Role.Worn).Union([item])];
        Role.Worn = Goods.PutOn(Role.Worn, item);
        Place?.Tell(this, AOIType.ChangeEffectList, record => record.Insert("magicalList", Role.DescribeLooks()));
        Gear = new(Role.Worn);
        Learn(DescribeLevel());
        TellAttributes(("hpMax", MostLife));
        // He goes elsewhere with what his client has heard in this way.
        SpObject strength = ProtoHelper.GetObj();
        strength.Insert("hpMax", MostLife);
        strength.Insert("atk", Attack);
        Tell(PushType.PropsSync, record => record.Insert("extraAttr", strength));
    }

    /// <summary>
    /// He has defeated somebody, which concerns him alone. It may lift him to a new level, which everybody sees, and on which he
    /// begins with all his life.
    /// </summary>
    public void Gain(int experience)
    {
        int before = Level;
        Role.Experience += experience;
        if (Level == before)
        {
            SpObject gained = ProtoHelper.GetObj();
            gained.Insert("exp", Role.Experience);
            Tell(PushType.PropsSync, record => record.Insert("extraAttr", gained));
            return;
        }
        mStrength = StrengthAt(Level);
        Learn(DescribeLevel());
        if (IsTarget)
            Heal();
        TellAttributes(("level", Level), ("hpMax", MostLife));
        TellLife();
        // By this his client knows that it is something to report. It takes all that it hears for what he begins the next place with.
        Tell(PushType.PropsSync, record => record.Insert("extraAttr", DescribeLevel()));
        Place?.Tell(this, ScriptEvent.Risen, record =>
        {
            record.Insert("eid", Id);
            record.Insert("level", Level);
        });
    }

    /// <summary>Gives him back a part of his life. Where his client decides, it alone knows how he is, and sees to that.</summary>
    public void Refresh(float part)
    {
        if (Place is { IsOwn: true })
            return;
        Life += (int)(part * MostLife);
        TellLife();
    }

    /// <summary>Takes note of what happens around him.</summary>
    public void Hear(byte[] record) => Player?.Tell(record);

    /// <summary>Tells him alone of something that happens to him.</summary>
    /// <param name="fill">Fills the record, which has the type of the kind's name.</param>
    public void Tell(AOIType kind, Action<SpObject> fill) => Hear(World.Schema.Around(kind, Id, fill));

    public void Tell(PushType kind, Action<SpObject> fill) => Hear(World.Schema.Push(kind, fill));

    /// <summary>His player hears while he can still do something: whoever isn't saved is gone tomorrow.</summary>
    public void TellOfSaving(bool fails)
    {
        if (fails == mIsUnsaved)
            return;
        mIsUnsaved = fails;
        Hear(World.Schema.Push(ScriptEvent.Saving, record => record.Insert("fails", fails)));
    }

    public override void Throw(BeHitFlyParams way)
    {
        if (IsTarget && !IsFirm)
        {
            Saddle.GetOff();
            Steps.Fly(way.duration);
        }
        base.Throw(way);
    }

    /// <summary>Where he stands outlives his play. Before his first scene he stands nowhere.</summary>
    public void Keep()
    {
        if (Destination is not null)
            Role.Position = Hundredths.From(Position);
    }

    /// <summary>Those who play with him hear how a fight of his has ended, wherever they are.</summary>
    public void TellFriends(ScriptEvent end) => World.TellFriends(this, end, record =>
    {
        record.Insert("eid", Id);
        record.Insert("name", Name);
    });

    public override void Step(float seconds)
    {
        Saddle.Step();
        Recovery.Step();
    }

    public override void Suffer(Fighter hitter, int damage)
    {
        Pastime.End();
        Recovery.Interrupt();
        base.Suffer(hitter, damage);
    }

    public override void OnGiven()
    {
        if (!CanSit)
            Saddle.GetOff();
    }

    protected override void Die(Fighter killer)
    {
        Saddle.GetOff();
        base.Die(killer);
        TellFriends(ScriptEvent.Fell);
        Defeat.Begin();
    }

    private static PlayerLvConfig StrengthAt(int level) => Tables.Find<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, level)!;
}
