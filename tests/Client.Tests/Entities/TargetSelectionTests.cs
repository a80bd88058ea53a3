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
    private const string PLAYER = "player";
    private const string RAM = "ram";
    private const string OTHER_RAM = "other ram";
    private const string NONE = "none";

    private const float RANGE = 10;
    /// <summary>The angle, in degrees, in which targets count as in front of the hero.</summary>
    private const float FRONT_ANGLE = 120;

    /// <summary>A position that the hero's skill doesn't reach.</summary>
    private static readonly Vector2 mOutOfRange = new(15, 15);

    /// <summary>
    /// The positions (x and z) of the other entities, and the expected target: with the target lock, which also
    /// allows targets behind the hero, and without it.
    /// </summary>
    private static readonly (Vector2 Player, Vector2 Ram, Vector2 OtherRam, string WithLock, string WithoutLock)[] mCases =
    [
        // The nearest one in front of the hero.
        (mOutOfRange, new(0, 5), new(0, 2), OTHER_RAM, OTHER_RAM),
        // One in front, although another one behind the hero is nearer.
        (mOutOfRange, new(0, 8), new(0, -3), RAM, RAM),
        // Only with the target lock, a target behind the hero.
        (mOutOfRange, mOutOfRange, new(0, -3), OTHER_RAM, NONE),
        // A player, although a monster is nearer.
        (new(0, 8), new(0, 2), mOutOfRange, PLAYER, PLAYER),
        (new(0, -2), new(0, 4), mOutOfRange, PLAYER, RAM),
        // The first ram is just within the angle, and then just outside.
        (mOutOfRange, new(4, 2.6f), new(0, 8), RAM, RAM),
        (mOutOfRange, new(4, 2), new(0, 8), OTHER_RAM, OTHER_RAM),
    ];

    /// <summary>
    /// The cases above define where the other entities stand, and which of them the hero must choose as its target.
    /// </summary>
    [Fact]
    public void Players_come_before_monsters_then_targets_in_front_and_then_the_nearest()
    {
        var hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        HeroData data = Scene.GetHeroData()!;
        Until(() => hero.isActive, "the hero");
        // The client chooses the target. For a hero in the other mode, the server would do that.
        data.SetMode(EntityMode.SINGLE);
        GetSkillRow(LUNGE).triggerDistance = [0, RANGE, FRONT_ANGLE];
        MakeLungeHitEverywhere();
        var entities = new Dictionary<string, FightEntity>
        {
            [PLAYER] = AddPlayer(ARCHER, new(mOutOfRange.X, 0, mOutOfRange.Y)),
            [RAM] = AddRam(new(mOutOfRange.X, 0, mOutOfRange.Y)),
            [OTHER_RAM] = AddRam(new(mOutOfRange.X, 0, mOutOfRange.Y)),
        };
        AllowFight(data, GetData(entities[PLAYER]));

        // Each case has the positions of the player and the rams, and the expected target with and without the target lock.
        for (int i = 0; i < mCases.Length; i++)
        {
            (Vector2 player, Vector2 ram, Vector2 otherRam, string withLock, string withoutLock) = mCases[i];
            foreach (bool isLocked in (bool[])[true, false])
            {
                Place(entities[PLAYER], player);
                Place(entities[RAM], ram);
                Place(entities[OTHER_RAM], otherRam);
                data.isSkillLock = isLocked;

                long targetId = AttackAndGetTarget(hero, data);

                string target = entities.FirstOrDefault(entity => entity.Value.id == targetId).Key ?? NONE;
                string expected = isLocked ? withLock : withoutLock;
                Assert.True(expected == target, $"case {i}, target lock {isLocked}: expected {expected}, but was {target}");
            }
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

    private long AttackAndGetTarget(HeroEntity hero, HeroData data)
    {
        hero.position = default;
        hero.FaceToDirection(Vector3.UnitZ);
        Step(2);
        data.aoiSkillData.targetList = null;
        StartSkill(hero, LUNGE);
        Until(() => data.aoiSkillData.targetList is { Count: > 0 }, "a hit");
        long targetId = data.aoiSkillData.targetList![0];
        Until(() => hero.IsStateOn(State.STAND), "the end of the skill");
        return targetId;
    }
}
