using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Whom the hero aims at, who looks along z, when another player and two rams stand about.</summary>
public sealed class TargetSelectionTests : FightTest
{
    private const int LUNGE = 101;
    private const float FAR = 15;
    private const string NOBODY = "nobody";

    private static readonly Vector2 mAway = new(FAR, FAR);

    /// <summary>Where the player and the rams are, and whom he chooses among all, or only in front.</summary>
    private static readonly (Vector2 Player, Vector2 Ram, Vector2 Other, string Locked, string Free)[] mCases =
    [
        (mAway, new(0, 5), new(0, 2), "other", "other"),
        (mAway, new(0, 8), new(0, -3), "ram", "ram"),
        (mAway, mAway, new(0, -3), "other", NOBODY),
        (new(0, 8), new(0, 2), mAway, "player", "player"),
        (new(0, -2), new(0, 4), mAway, "player", "ram"),
        // The cone is 120 degrees wide.
        (mAway, new(4, 2.6f), new(0, 8), "ram", "ram"),
        (mAway, new(4, 2), new(0, 8), "other", "other"),
    ];

    [Fact]
    public void People_come_before_beasts_and_those_in_front_before_those_behind_and_then_the_nearest()
    {
        var hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        HeroData data = Scene.GetHeroData()!;
        Until(() => hero.isActive, "the hero");
        data.SetMode(EntityMode.SINGLE);
        ConfigHelper.GetParamConfig()!.SetValue("evilValueThreshold", "50");
        data.coreProp.Parse(new() { ["level"] = 40, ["pkMode"] = 3 });
        // His blow meets everybody.
        GetSkillRow(LUNGE).triggerDistance = [0, 10, 120];
        foreach (CheckBoxStruct box in ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, DANCER)!
            .GetActionCfg("attack")!.checkBox!)
            (box.hitBoxCenter, box.hitBoxSize) = ([0, 0, 0], [4 * FAR, 4 * FAR, 4 * FAR]);
        var beings = new Dictionary<string, FightEntity>
        {
            ["player"] = AddPlayer(ARCHER, new(FAR, 0, FAR)),
            ["ram"] = AddRam(new(FAR, 0, FAR)),
            ["other"] = AddRam(new(FAR, 0, FAR)),
        };
        GetData(beings["player"]).coreProp.SetProp(PropDefine.level, 40);

        for (int i = 0; i < mCases.Length; i++)
        {
            (Vector2 player, Vector2 ram, Vector2 other, string locked, string free) = mCases[i];
            foreach ((bool isLocked, string expected) in ((bool, string)[])[(true, locked), (false, free)])
            {
                Put(beings["player"], player);
                Put(beings["ram"], ram);
                Put(beings["other"], other);
                data.isSkillLock = isLocked;
                hero.position = default;
                hero.FaceToDirection(Vector3.UnitZ);
                Step(2);
                data.aoiSkillData.targetList = null;
                StartSkill(hero, LUNGE);
                Until(() => data.aoiSkillData.targetList is { Count: > 0 }, "a blow");
                long first = data.aoiSkillData.targetList![0];
                string chosen = beings.FirstOrDefault(being => being.Value.id == first).Key ?? NOBODY;
                Assert.Equal((i, isLocked, expected), (i, isLocked, chosen));
                Until(() => hero.IsStateOn(State.STAND), "its end");
            }
        }
    }

    private void Put(FightEntity being, Vector2 place)
    {
        SetHealth(GetFightData(being), HEALTH);
        being.position = new(place.X, 0, place.Y);
    }
}
