using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class SkillTests : SceneTest
{
    [Fact]
    public void A_skill_in_place_of_another_has_its_levels_and_starts_its_cooldown_once()
    {
        GestSkillData skills = NewUser(101, "", "").gestData;
        Assert.Equal(-1, skills.GetSkill(101));

        skills.ChangeSkill(101, 303);
        skills.AddCDSkill(101, 102);
        Assert.Equal(303, skills.GetSkill(101));
        Assert.Equal([102, -1], [skills.GetCDSkill(101), skills.GetCDSkill(101)]);

        skills.AddSkillPower(7, 10);
        skills.AddTypePower(2, 5);
        skills.RemoveSkillPower(8, 1);
        Assert.Equal(15, skills.GetSkillPower(7, 2));
        skills.RemoveSkillPower(7, 11);
        Assert.Equal(0, skills.GetSkillPower(7, 3));
    }

    [Theory]
    [InlineData("Blink", "[]", typeof(BlinkData))]
    [InlineData("Blink", "", null)]
    [InlineData("Wish", "[]", null)]
    [InlineData("Fight", "[]", null)]
    [InlineData("Blink", "[", null)]
    [InlineData("AreaRandomBullets", "[1]", null)]
    public void The_table_names_the_class_of_a_skills_special_part(string name, string figures, Type? expected)
    {
        if (expected is null)
            ExpectErrors();
        FightData user = NewUser(5, name, figures);
        user.CreateSpecialSkill(5);
        Assert.Equal(expected, user.specialSkillData?.GetType());
    }

    [Fact]
    public void Bullets_appear_around_their_user_where_and_when_the_seed_says()
    {
        FightData user = NewUser(5, "AreaRandomBullets", "[9, 1, [0.5, 1.5], [2, 4, 90]]");
        user.coreData.position = new(10, 0, 10);
        List<BulletCoreData> bullets = [];
        user.createHandler.Bind(_ => bullets.Add((BulletCoreData)user.createHandler.GetCreateList()[^1]));
        user.skillHandler.skillData = new() { skillID = 5, seed = 1234 };
        user.CreateSpecialSkill(5);

        List<int> counts = [];
        float draw = RandomHelper.RandomFloatA(1234, 1);
        foreach (float wait in (float[])[0.9f, 0.2f, 0.4f + draw, 0.2f])
        {
            Step(1, wait);
            user.Loop();
            counts.Add(bullets.Count);
        }

        Assert.Equal([0, 1, 1, 2], counts);
        Vector3 way = bullets[0].position - user.coreData.position;
        Assert.Equal(2 + 2 * draw, way.Length(), 0.001f);
        float angle = MathF.Atan2(way.Z, way.X) * 180 / MathF.PI;
        Assert.Equal(45 + 270 * draw, (angle + 360) % 360, 0.01f);
        Vector3 sight = Vector3.Transform(Vector3.UnitZ, bullets[0].rotation);
        Assert.True(Vector3.Distance(sight, Vector3.Normalize(-way)) < 0.001f);
        Assert.Equal((9, user.id, 5), (bullets[0].configID, bullets[0].belongID, bullets[0].skillID));
    }

    [Fact]
    public void While_the_whirlwind_lasts_its_user_goes_where_the_player_taps()
    {
        FightData user = NewUser(5, "CycloneFollow", "[0]");
        user.coreProp.SetProp(PropDefine.speed, 3);
        user.CreateSpecialSkill(5);

        Tap(new(4, 0, 0), 0);
        Tap(new(8, 0, 0), 1);
        Assert.Equal((new Vector3(4, 0, 0), 3), (user.moveHandler.targetPos, user.moveHandler.moveSpeed));

        user.ClearSpecialSkill();
        Assert.Equal(MoveType.DIR, user.moveHandler.moveType);
        Tap(new(9, 0, 0), 0);
        Assert.Equal(new(4, 0, 0), user.moveHandler.targetPos);

        void Tap(Vector3 place, int type)
        {
            user.clickData.targetPos = place;
            user.clickData.type = type;
            user.clickData.DirtyData();
        }
    }

    /// <summary>A player in a game with one skill.</summary>
    private FightData NewUser(int skill, string special, string figures)
    {
        Replace(ResourceDefine.ExpreCfg, $$"""
            { "{{skill}}": { "id": {{skill}}, "specialSkillTypeStr": "[\"{{special}}\", false]", "specialSkillData": "{{figures}}" } }
            """);
        SceneManager scene = NewScene();
        return (FightData)scene.CreateEntityAndData(new PlayerCoreData { etype = EntityType.Player })!;
    }
}
