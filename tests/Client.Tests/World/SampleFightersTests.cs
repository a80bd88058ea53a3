using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class SampleFightersTests : SceneTest
{
    /// <summary>A slip in one of the six tables would leave somebody standing there, striking at nothing.</summary>
    [Fact]
    public void Every_skill_of_the_sample_game_strikes_somewhere()
    {
        var fighters = ConfigHelper.GetConfigs(ResourceDefine.PlayerCfg).Cast<PlayerConfig>()
            .Select(row => (row.modelId, Skills: (int[])[row.normalSkillId, .. row.keyboardSkillIds!]))
            .Concat(ConfigHelper.GetConfigs(ResourceDefine.MonsterCfg).Cast<MonsterConfig>()
                .Select(row => (row.modelId, row.skillIds!)))
            .Concat(ConfigHelper.GetConfigs(ResourceDefine.PetAttrCfg).Cast<PetConfig>()
                .Select(row => (row.modelId, (int[])[row.normalSkill, row.skillId])));

        foreach (var (model, skills) in fighters)
        {
            foreach (int skill in skills)
            {
                var row = ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skill)!;
                Assert.True(EntityUtil.GetGestSkill(skill, 1) is not null, $"skill {skill} has no first level");
                Assert.True(row.triggerDistance is [_, > 0, > 0], $"skill {skill} doesn't say how far and wide it aims");
                ActionConfig? action = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!
                    .GetActionCfg(row.actionName!);
                int bullet = action?.bullet?[0].bulletId ?? 0;
                CheckBoxStruct[] boxes = (bullet == 0 ? action?.checkBox
                    : ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)?.checkBox) ?? [];
                // A box without damage only tells that the skill begins.
                int[] steps = [.. boxes.Index().Where(box => box.Item.hurtRate > 0).Select(box => box.Index + 1)];
                Assert.True(steps.Length > 0, $"skill {skill} hits nobody");
                Assert.All(steps, step => Assert.NotEmpty(EntityUtil.GetHitBoxList(step, skill, bullet, model)));
                Assert.True(bullet == 0 || ConfigHelper.GetConfig(ResourceDefine.ModelCfg, bullet) is not null,
                    $"bullet {bullet} has no model");
            }
        }
    }

    [Fact]
    public void Every_blow_of_the_sample_game_has_a_reaction()
    {
        var hits = ConfigHelper.GetConfigs(ResourceDefine.ActionCfg).Cast<ActionListConfig>()
            .SelectMany(list => list.actionDic.Values).SelectMany(action => action.hitBox ?? [])
            .Concat(ConfigHelper.GetConfigs(ResourceDefine.BulletCfg).Cast<BulletConfig>().SelectMany(row => row.hitBox!));

        Assert.All(hits, hit => Assert.NotEqual(State.NONE, EntityUtil.GetState(hit.targetMotion)));
        Assert.Equal(State.RigiditySlight, EntityUtil.GetState(BeHitBoxData.DEFALUT_MOTION));
    }
}
