using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>
/// Creates the special part of a skill. The skill's row in the tables contains the name of the class and the values for
/// it.
/// </summary>
public static class SkillFactory
{
    /// <summary>Creates the special part of a skill.</summary>
    /// <returns>The special part, or null if the skill has none or if its row is wrong.</returns>
    public static SpecialSkillData? CreateSkill(BaseCoreData? coreData, ExpreSkillConfig? row)
    {
        if (coreData is null || row is null || string.IsNullOrEmpty(row.specialSkillData))
            return null;
        try
        {
            JToken? values = JsonConvert.DeserializeObject<JToken>(row.specialSkillData, JsonHelper.TokenSettings);
            string className = $"{row.specialSkillClass}Data";
            return CommonHelper.CreateInstance(className, [coreData, values], "Kestrun.Data") as SpecialSkillData;
        }
        catch (JsonException error)
        {
            LogHelper.Error($"expression_skill: the specialSkillData of {row.id} can't be read: {error.Message}");
            return null;
        }
    }
}
