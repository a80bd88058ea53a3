using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>Changes of skills by buffs, and the special parts of skills.</summary>
public sealed class SkillTests : SceneTest
{
    private const int SKILL = 5;

    // The values of the skill that creates random bullets: seconds, metres from the user, and degrees.
    private const int BULLET = 9;
    private const int SKILL_SEED = 1234;
    private const float FIRST_DELAY = 1;
    private const float MIN_DELAY = 0.5f;
    private const float MAX_DELAY = 1.5f;
    private const float MIN_DISTANCE = 2;
    private const float MAX_DISTANCE = 4;
    private const float AVOIDED_ANGLE = 90;

    [Fact]
    public void A_skill_can_replace_another_one()
    {
        const int REPLACED = 101, REPLACEMENT = 303, NONE = -1;
        GestSkillData skills = CreateUserOfSkill(REPLACED, special: "", values: "").gestData;
        Assert.Equal(NONE, skills.GetSkill(REPLACED));

        skills.ChangeSkill(REPLACED, REPLACEMENT);

        Assert.Equal(REPLACEMENT, skills.GetSkill(REPLACED));
    }

    [Fact]
    public void The_skill_that_shares_a_cooldown_is_returned_only_once()
    {
        const int REPLACEMENT = 101, REPLACED = 102, NONE = -1;
        GestSkillData skills = CreateUserOfSkill(REPLACEMENT, special: "", values: "").gestData;

        // When the replacement is used, the cooldown of the replaced skill must start once, too. So reading the entry removes it.
        skills.AddCDSkill(REPLACEMENT, REPLACED);

        Assert.Equal(REPLACED, skills.GetCDSkill(REPLACEMENT));
        Assert.Equal(NONE, skills.GetCDSkill(REPLACEMENT));
    }

    [Fact]
    public void The_power_of_a_skill_is_the_sum_of_its_own_bonus_and_that_of_its_type()
    {
        const int OTHER_SKILL = 8, TYPE = 2, OTHER_TYPE = 3;
        GestSkillData skills = CreateUserOfSkill(SKILL, special: "", values: "").gestData;
        skills.AddSkillPower(SKILL, 10);
        skills.AddTypePower(TYPE, 5);
        skills.RemoveSkillPower(OTHER_SKILL, 1);
        Assert.Equal(10 + 5, skills.GetSkillPower(SKILL, TYPE));

        // A bonus never becomes negative.
        skills.RemoveSkillPower(SKILL, 11);
        Assert.Equal(0, skills.GetSkillPower(SKILL, OTHER_TYPE));
    }

    [Theory]
    [InlineData("Blink", "[]", typeof(BlinkData))]
    [InlineData("Blink", "", null)]
    [InlineData("Unknown", "[]", null)]
    // There is a class "FightData", but it isn't a special part of a skill.
    [InlineData("Fight", "[]", null)]
    // These values aren't valid JSON, or some are missing.
    [InlineData("Blink", "[", null)]
    [InlineData("AreaRandomBullets", "[1]", null)]
    public void The_tables_contain_the_class_of_a_skills_special_part(string special, string values, Type? expected)
    {
        if (expected is null)
            ExpectErrors();
        FightData user = CreateUserOfSkill(SKILL, special, values);

        user.CreateSpecialSkill(SKILL);

        Assert.Equal(expected, user.specialSkillData?.GetType());
    }

    [Fact]
    public void The_seed_decides_when_random_bullets_appear()
    {
        List<BulletCoreData> bullets = [];
        FightData user = StartRandomBullets(bullets);
        float random = RandomHelper.RandomFloatA(SKILL_SEED, max: 1);
        float secondDelay = MIN_DELAY + random * (MAX_DELAY - MIN_DELAY);

        // Look shortly before and after the time of each bullet.
        Wait(user, FIRST_DELAY - 0.1f);
        Assert.Empty(bullets);
        Wait(user, 0.2f);
        Assert.Single(bullets);

        // The delay before the second bullet starts now.
        Wait(user, secondDelay - 0.1f);
        Assert.Single(bullets);
        Wait(user, 0.2f);
        Assert.Equal(2, bullets.Count);
    }

    [Fact]
    public void The_seed_decides_where_a_random_bullet_appears()
    {
        List<BulletCoreData> bullets = [];
        FightData user = StartRandomBullets(bullets);

        Wait(user, FIRST_DELAY + 0.1f);

        BulletCoreData bullet = Assert.Single(bullets);
        Assert.Equal(BULLET, bullet.configID);
        Assert.Equal(user.id, bullet.belongID);
        Assert.Equal(SKILL, bullet.skillID);
        // The same random number decides the distance and the direction.
        float random = RandomHelper.RandomFloatA(SKILL_SEED, max: 1);
        Vector3 offset = bullet.position - user.coreData.position;
        Assert.Equal(MIN_DISTANCE + random * (MAX_DISTANCE - MIN_DISTANCE), offset.Length(), 0.001f);
        // The first bullet avoids the x axis, by half of the angle on each side.
        float expectedAngle = AVOIDED_ANGLE / 2 + random * (360 - AVOIDED_ANGLE);
        float angle = MathF.Atan2(offset.Z, offset.X) * 180 / MathF.PI;
        Assert.Equal(expectedAngle, (angle + 360) % 360, 0.01f);
        // The bullet faces its user.
        Vector3 forward = Vector3.Transform(Vector3.UnitZ, bullet.rotation);
        Assert.True(Vector3.Distance(forward, Vector3.Normalize(-offset)) < 0.001f);
    }

    /// <summary>Starts a skill that creates bullets at random times and positions.</summary>
    /// <param name="bullets">Receives the bullets.</param>
    private FightData StartRandomBullets(List<BulletCoreData> bullets)
    {
        FightData user = CreateUserOfSkill(SKILL, "AreaRandomBullets", FormattableString.Invariant(
            $"[{BULLET}, {FIRST_DELAY}, [{MIN_DELAY}, {MAX_DELAY}], [{MIN_DISTANCE}, {MAX_DISTANCE}, {AVOIDED_ANGLE}]]"));
        user.coreData.position = new(10, 0, 10);
        user.createHandler.Bind(_ => bullets.Add((BulletCoreData)user.createHandler.GetCreateList()[^1]));
        user.skillHandler.skillData = new() { skillID = SKILL, seed = SKILL_SEED };
        user.CreateSpecialSkill(SKILL);
        return user;
    }

    private void Wait(FightData user, float seconds)
    {
        Step(1, seconds);
        user.Loop();
    }

    [Fact]
    public void While_the_whirlwind_lasts_its_user_moves_where_the_player_taps()
    {
        const float SPEED = 3;
        // With a value of 0, the skill uses the speed of its user.
        FightData user = CreateUserOfSkill(SKILL, "CycloneFollow", "[0]");
        user.coreProp.SetProp(PropDefine.speed, SPEED);
        user.CreateSpecialSkill(SKILL);
        Vector3 tapped = new(4, 0, 0);

        // Only a tap sets the target, and not the end of another walk.
        Tap(tapped);
        EndWalk(new(8, 0, 0));
        Assert.Equal(tapped, user.moveHandler.targetPos);
        Assert.Equal(SPEED, user.moveHandler.moveSpeed);

        user.ClearSpecialSkill();
        Assert.Equal(MoveType.DIR, user.moveHandler.moveType);
        // After the skill, a tap doesn't change the target any more.
        Tap(new(9, 0, 0));
        Assert.Equal(tapped, user.moveHandler.targetPos);

        void Tap(Vector3 position) => ChangeClickData(position, ClickData.WALKING);
        void EndWalk(Vector3 position) => ChangeClickData(position, ClickData.ENDED);

        void ChangeClickData(Vector3 position, int type)
        {
            user.clickData.targetPos = position;
            user.clickData.type = type;
            user.clickData.DirtyData();
        }
    }

    /// <summary>Replaces the table of skills by a single skill, and creates a player.</summary>
    /// <param name="special">The name of the skill's special part, or an empty text.</param>
    /// <param name="values">The values for the special part, as JSON.</param>
    private FightData CreateUserOfSkill(int skill, string special, string values)
    {
        ReplaceTable(ResourceDefine.ExpreCfg, $$"""
            { "{{skill}}": { "id": {{skill}}, "specialSkillTypeStr": "[\"{{special}}\", false]", "specialSkillData": "{{values}}" } }
            """);
        SceneManager scene = CreateScene();
        return (FightData)scene.CreateEntityAndData(new PlayerCoreData { etype = EntityType.Player })!;
    }
}
