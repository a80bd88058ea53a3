using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Which target the hero attacks. The hero is at the origin and faces along z. There are another player and two rams.
/// </summary>
public sealed class TargetSelectionTests : FightTest
{
    private const float RANGE = 10;
    /// <summary>The angle, in degrees, in which targets count as in front of the hero: 60 degrees to each side.</summary>
    private const float FRONT_ANGLE = 120;

    /// <summary>A position (x and z) that the hero's skill doesn't reach.</summary>
    private static readonly Vector2 mOutOfRange = new(15, 15);

    private readonly HeroEntity mHero;
    private readonly HeroData mData;
    private readonly PlayerEntity mPlayer;
    private readonly MonsterEntity mRam;
    private readonly MonsterEntity mOtherRam;

    public TargetSelectionTests()
    {
        mHero = WaitForHero();
        mData = Scene.GetHeroData()!;
        // The client chooses the target. For a hero in the other mode, the server would do that.
        mData.SetMode(EntityMode.SINGLE);
        GetSkillRow(LUNGE).triggerDistance = [0, RANGE, FRONT_ANGLE];
        MakeLungeHitEverywhere();
        Vector3 farAway = new(mOutOfRange.X, 0, mOutOfRange.Y);
        mPlayer = AddPlayer(ARCHER, farAway);
        mRam = AddRam(farAway);
        mOtherRam = AddRam(farAway);
        AllowFight(mData, GetData(mPlayer));
    }

    [Fact]
    public void Players_come_before_monsters_then_targets_in_front_and_then_the_nearest()
    {
        // Both rams are in front of the hero, so the hero attacks the nearer one.
        AssertTarget(player: mOutOfRange, ram: new(0, 5), otherRam: new(0, 2), withLock: mOtherRam, withoutLock: mOtherRam);
        // The other ram is nearer, but behind the hero.
        AssertTarget(player: mOutOfRange, ram: new(0, 8), otherRam: new(0, -3), withLock: mRam, withoutLock: mRam);
        // The only ram is behind the hero. The hero only attacks it with the target lock.
        AssertTarget(player: mOutOfRange, ram: mOutOfRange, otherRam: new(0, -3), withLock: mOtherRam, withoutLock: null);

        // A player comes first, although a ram is nearer.
        AssertTarget(player: new(0, 8), ram: new(0, 2), otherRam: mOutOfRange, withLock: mPlayer, withoutLock: mPlayer);
        // With the target lock, this is also true for a player behind the hero.
        AssertTarget(player: new(0, -2), ram: new(0, 4), otherRam: mOutOfRange, withLock: mPlayer, withoutLock: mRam);

        // The nearer ram is 57 degrees to the side, which still counts as in front. Then it is 63 degrees to the side.
        AssertTarget(player: mOutOfRange, ram: new(4, 2.6f), otherRam: new(0, 8), withLock: mRam, withoutLock: mRam);
        AssertTarget(player: mOutOfRange, ram: new(4, 2), otherRam: new(0, 8), withLock: mOtherRam, withoutLock: mOtherRam);
    }

    /// <summary>
    /// Places the other entities (by x and z), and checks which of them the hero attacks, with and without the target lock. The
    /// lock also allows targets behind the hero.
    /// </summary>
    /// <param name="withoutLock">The expected target without the lock, or null if the hero must find none.</param>
    private void AssertTarget(Vector2 player, Vector2 ram, Vector2 otherRam, BaseEntity withLock, BaseEntity? withoutLock)
    {
        foreach (bool isLocked in (bool[])[true, false])
        {
            Place(mPlayer, player);
            Place(mRam, ram);
            Place(mOtherRam, otherRam);
            mData.isSkillLock = isLocked;

            long target = AttackAndGetTarget();

            long expected = (isLocked ? withLock : withoutLock)?.id ?? 0;
            Assert.True(expected == target, $"with lock {isLocked}: expected the target {expected}, but was {target}");
        }
    }

    /// <summary>Lets the hero attack another player. Both need a certain level, and the hero a mode that allows it.</summary>
    private static void AllowFight(HeroData hero, EntityData player)
    {
        const int FIGHT_LEVEL = 40;
        ConfigHelper.GetParamConfig()!.SetValue("evilValueThreshold", "50");
        hero.coreProp.Parse(new() { ["level"] = FIGHT_LEVEL, ["pkMode"] = (int)PkMode.Kill });
        player.coreProp.SetProp(PropDefine.level, FIGHT_LEVEL);
    }

    /// <summary>
    /// Makes the skill find all entities, so that its list of targets isn't empty. The chosen target is the first in this
    /// list. If there is none, the first entry is 0.
    /// </summary>
    private static void MakeLungeHitEverywhere()
    {
        const float SIZE = 60;
        ActionListConfig actions = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, DANCER)!;
        foreach (CheckBoxStruct box in actions.GetActionCfg("attack")!.checkBox!)
        {
            box.hitBoxCenter = [0, 0, 0];
            box.hitBoxSize = [SIZE, SIZE, SIZE];
        }
    }

    /// <summary>Places a fighter, who also gets the full health again.</summary>
    private void Place(FightEntity fighter, Vector2 position)
    {
        SetHealth(GetFightData(fighter), HEALTH);
        fighter.position = new(position.X, 0, position.Y);
    }

    /// <summary>Lets the hero attack, and returns the ID of the chosen target, or 0 if there is none.</summary>
    private long AttackAndGetTarget()
    {
        mHero.position = default;
        mHero.FaceToDirection(Vector3.UnitZ);
        Step(2);
        mData.aoiSkillData.targetList = null;
        StartSkill(mHero, LUNGE);
        Until(() => mData.aoiSkillData.targetList is { Count: > 0 }, "a hit");
        long targetId = mData.aoiSkillData.targetList![0];
        Until(() => mHero.IsStateOn(State.STAND), "the end of the skill");
        return targetId;
    }
}
