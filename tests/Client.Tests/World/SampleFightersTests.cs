using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>
/// The attacks of the sample game. A mistake in one of their six tables would make fighters attack without hitting anything.
/// </summary>
public sealed class SampleFightersTests : SceneTest
{
    [Fact]
    public void Every_skill_of_the_sample_game_can_hit_a_target()
    {
        var players = ConfigHelper.GetConfigs(ResourceDefine.PlayerCfg).Cast<PlayerConfig>()
            .Select(row => (row.modelId, Skills: (int[])[row.normalSkillId, .. row.keyboardSkillIds!]));
        var monsters = ConfigHelper.GetConfigs(ResourceDefine.MonsterCfg).Cast<MonsterConfig>()
            .Select(row => (row.modelId, row.skillIds!));
        var pets = ConfigHelper.GetConfigs(ResourceDefine.PetAttrCfg).Cast<PetConfig>()
            .Select(row => (row.modelId, (int[])[row.normalSkill, row.skillId]));

        foreach (var (model, skills) in players.Concat(monsters).Concat(pets))
        {
            foreach (int skill in skills)
                AssertCanHit(skill, model);
        }
    }

    private static void AssertCanHit(int skill, int model)
    {
        var row = ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skill)!;
        Assert.True(EntityUtil.GetGestSkill(skill, 1) is not null, $"skill {skill} has no first level");
        Assert.True(row.triggerDistance is [_, > 0, > 0], $"skill {skill} has no area in which it finds targets");

        // The boxes belong to the first bullet of the action, or to the action itself if it has no bullets.
        ActionConfig? action = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!
            .GetActionCfg(row.actionName!);
        int bullet = action?.bullet?[0].bulletId ?? 0;
        CheckBoxStruct[]? boxes = bullet == 0
            ? action?.checkBox
            : ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)?.checkBox;
        Assert.True(bullet == 0 || ConfigHelper.GetConfig(ResourceDefine.ModelCfg, bullet) is not null,
            $"bullet {bullet} has no model");

        // A check box without damage only reports that the skill begins. Check boxes are numbered from 1.
        int[] steps = [.. (boxes ?? []).Index().Where(box => box.Item.hurtRate > 0).Select(box => box.Index + 1)];
        Assert.True(steps.Length > 0, $"skill {skill} causes no damage");
        Assert.All(steps, step => Assert.NotEmpty(EntityUtil.GetHitBoxList(step, skill, bullet, model)));
    }

    [Fact]
    public void Every_hit_of_the_sample_game_has_a_reaction_of_its_target()
    {
        IEnumerable<HitBoxStruct> hitsOfActions = ConfigHelper.GetConfigs(ResourceDefine.ActionCfg).Cast<ActionListConfig>()
            .SelectMany(list => list.actionDic.Values).SelectMany(action => action.hitBox ?? []);
        IEnumerable<HitBoxStruct> hitsOfBullets = ConfigHelper.GetConfigs(ResourceDefine.BulletCfg).Cast<BulletConfig>()
            .SelectMany(row => row.hitBox!);

        Assert.All(hitsOfActions.Concat(hitsOfBullets),
            hit => Assert.NotEqual(State.NONE, EntityUtil.GetState(hit.targetMotion)));
    }

    [Fact]
    public void The_default_reaction_to_a_hit_is_a_slight_one() =>
        Assert.Equal(State.RigiditySlight, EntityUtil.GetState(BeHitBoxData.DEFALUT_MOTION));
}
