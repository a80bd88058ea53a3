using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// A player's kestrel. Clients let it follow him by themselves; here stands at whom it dives: at whomever he strikes, once it
/// has rested. Nothing can hurt it.
/// </summary>
internal sealed class Kestrel : Fighter
{
    private const int ROW = 401;

    /// <summary>What it wears: its own feathers.</summary>
    private static readonly int mLooks = Tables.Parameters.GetInt("kestrelLooks", 0);
    /// <summary>Metres a second on the way to its prey.</summary>
    private static readonly float mFlight = Tables.Parameters.GetFloat("kestrelFlight");
    /// <summary>Metres from its master at which it gives up.</summary>
    private static readonly float mLeash = Tables.Parameters.GetFloat("kestrelLeash");
    /// <summary>Seconds of a dive.</summary>
    private static readonly float mDive = Tables.Parameters.GetFloat("kestrelDive");
    private static readonly PetConfig mRow = Tables.Find<PetConfig>(ResourceDefine.PetAttrCfg, ROW)!;

    private readonly Hero mMaster;
    private readonly Walk mWalk;
    private readonly Skill mSkill;
    private Fighter? mPrey;
    private double mRested;
    /// <summary>When the dive is over; 0 before it.</summary>
    private double mDone;

    public Kestrel(Hero master) : base(master.World, master.World.NextId(), new PetData(new PetCoreData { belongID = master.Id }))
    {
        mMaster = master;
        mWalk = new Walk(this);
        mSkill = new Skill(mRow.normalSkill, Model);
        Data.config = mRow;
        Data.Init();
        Data.coreProp.SetProp(PropDefine.hpMax, 1);
        Heal();
    }

    /// <summary>What all of them can do.</summary>
    public static SkillBook LearnSkills() => new([mRow.normalSkill], mRow.modelId);

    public override int Model => mRow.modelId;
    /// <summary>None that hangs over it.</summary>
    public override string Name => "";
    public override Fighter Leader => mMaster;

    protected override int Kind => EntityType.Pet;
    protected override long Row => ROW;
    protected override IEnumerable<int> Habits => Skill.FeaturesOf([mRow.skillId, mRow.normalSkill]);

    /// <summary>It is where its master is.</summary>
    public void Accompany()
    {
        if (Place == mMaster.Place)
            return;
        Place?.Leave(this);
        mPrey = null;
        Position = mMaster.Position;
        mMaster.Place?.Enter(this);
    }

    /// <summary>Its master strikes at somebody.</summary>
    public void Help(Fighter target)
    {
        if (mPrey is not null || World.Schedule.Now < mRested || !target.IsTarget || !IsFoe(target))
            return;
        mPrey = target;
        mDone = 0;
        TellAttributes(("fightState", 1));
    }

    public override void Step(float seconds)
    {
        if (mPrey is not { } prey)
        {
            Position = mMaster.Position;
            return;
        }
        double now = World.Schedule.Now;
        mWalk.Step(seconds);
        if (mDone > 0 ? now >= mDone : !prey.IsTarget || prey.Place != Place || DistanceTo(mMaster.Position) > mLeash)
        {
            mPrey = null;
            mWalk.Stop();
            mRested = now + mSkill.Rest;
            TellAttributes(("fightState", 0));
        }
        else if (mDone == 0 && DistanceTo(prey.Position) > mSkill.Near)
            mWalk.To(prey.Position, mFlight);
        else if (mDone == 0)
        {
            mWalk.Stop();
            Blows.Use(this, mSkill, prey);
            mDone = now + mDive;
        }
    }

    public override void Suffer(Fighter hitter, int damage)
    {
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj(), looks = ProtoHelper.GetObj();
        looks.Append(mLooks);
        extra.Insert("ownerId", mMaster.Id);
        extra.Insert("magicalList", looks);
        extra.Insert("extraAttr", DescribeStrength());
        record.Insert("extra", World.Schema.ToText("PetExtraInfo", extra));
    }
}
