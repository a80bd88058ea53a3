using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// The kestrel, a bird that belongs to a player's hero. Clients let it follow the hero. The server decides when the
/// kestrel dives at the hero's target. After a dive, the kestrel rests for a while. Attacks can't hurt it.
/// </summary>
internal sealed class Kestrel : Fighter
{
    /// <summary>The kestrel's row in the table "pet_base".</summary>
    private const int ROW = 401;

    /// <summary>
    /// The kestrel's feathers, as a row of "magical_list". Messages treat them like a hero's clothes.
    /// </summary>
    private static readonly int mWornItem = Tables.Parameters.GetInt("kestrelLooks", 0);
    /// <summary>The kestrel's speed on the way to its target, in metres per second.</summary>
    private static readonly float mFlightSpeed = Tables.Parameters.GetFloat("kestrelFlight");
    /// <summary>The distance from the hero in metres at which the kestrel gives up its attack.</summary>
    private static readonly float mMaxDistance = Tables.Parameters.GetFloat("kestrelLeash");
    /// <summary>The length of a dive in seconds.</summary>
    private static readonly float mDiveTime = Tables.Parameters.GetFloat("kestrelDive");
    private static readonly PetConfig mRow = Tables.Find<PetConfig>(ResourceDefine.PetAttrCfg, ROW)!;

    private readonly Hero mOwner;
    private readonly PathWalker mWalker;
    private readonly Skill mSkill;
    private Fighter? mTarget;
    /// <summary>The time from which the kestrel can attack again.</summary>
    private double mReadyTime;
    /// <summary>The time at which the kestrel's dive ends; 0 before the dive begins.</summary>
    private double mDiveEnd;

    public Kestrel(Hero owner) : base(owner.World, owner.World.CreateId(), new PetData(new PetCoreData { belongID = owner.Id }))
    {
        mOwner = owner;
        mWalker = new PathWalker(this);
        mSkill = new Skill(mRow.normalSkill, ModelId);
        Data.config = mRow;
        Data.Init();
        Data.coreProp.SetProp(PropDefine.hpMax, 1);
        Heal();
    }

    /// <summary>Returns the skills that every kestrel has.</summary>
    public static SkillBook CreateSkillBook() => new([mRow.normalSkill], mRow.modelId);

    public override int ModelId => mRow.modelId;
    /// <summary>The name is empty, so that clients show no name above the kestrel.</summary>
    public override string Name => "";
    public override Fighter Owner => mOwner;

    protected override int Kind => EntityType.Pet;
    protected override long ConfigId => ROW;
    protected override IEnumerable<int> Features => Skill.GetFeatures([mRow.skillId, mRow.normalSkill]);

    /// <summary>Moves the kestrel to the place where its hero is.</summary>
    public void FollowHeroToPlace()
    {
        if (Place == mOwner.Place)
            return;
        Place?.Remove(this);
        mTarget = null;
        Position = mOwner.Position;
        mOwner.Place?.Add(this);
    }

    /// <summary>
    /// Lets the kestrel attack the target that its hero has hit, unless the kestrel is busy or resting.
    /// </summary>
    public void AttackIfReady(Fighter target)
    {
        bool isReady = mTarget is null && World.Schedule.Now >= mReadyTime;
        if (!isReady || !target.CanBeHit || !IsEnemy(target))
            return;
        mTarget = target;
        mDiveEnd = 0;
        SendAttributes(("fightState", 1));
    }

    public override void Step(float seconds)
    {
        if (mTarget is not { } target)
        {
            Position = mOwner.Position;
            return;
        }
        double now = World.Schedule.Now;
        mWalker.Step(seconds);

        // A dive always takes its full time, even if the target is gone by then.
        bool isDiving = mDiveEnd > 0;
        if (isDiving)
        {
            if (now >= mDiveEnd)
                EndAttack();
            return;
        }

        bool isTargetGone = !target.CanBeHit || target.Place != Place;
        if (isTargetGone || GetHorizontalDistance(mOwner.Position) > mMaxDistance)
        {
            EndAttack();
            return;
        }
        if (GetHorizontalDistance(target.Position) > mSkill.AttackDistance)
        {
            mWalker.WalkTo(target.Position, mFlightSpeed);
            return;
        }
        mWalker.Stop();
        Attacks.UseSkill(this, mSkill, target);
        mDiveEnd = now + mDiveTime;
    }

    /// <summary>Lets the kestrel return to its hero and rest.</summary>
    private void EndAttack()
    {
        mTarget = null;
        mWalker.Stop();
        mReadyTime = World.Schedule.Now + mSkill.Cooldown;
        SendAttributes(("fightState", 0));
    }

    public override void TakeDamage(Fighter attacker, int damage)
    {
        // Attacks can't hurt the kestrel.
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj(), looks = ProtoHelper.GetObj();
        looks.Append(mWornItem);
        extra.Insert("ownerId", mOwner.Id);
        extra.Insert("magicalList", looks);
        extra.Insert("extraAttr", DescribeAttributes());
        record.Insert("extra", World.Schema.EncodeAsText("PetExtraInfo", extra));
    }
}
