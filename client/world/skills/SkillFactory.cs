using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>Makes the special part of a skill from the class and the figures that its record names.</summary>
public static class SkillFactory
{
    /// <returns>None for a skill without a special part, nor where the record is wrong.</returns>
    public static SpecialSkillData? CreateSkill(BaseCoreData? coreData, ExpreSkillConfig? row)
    {
        if (coreData is null || row is null || string.IsNullOrEmpty(row.specialSkillData))
            return null;
        try
        {
            JToken? figures = JsonConvert.DeserializeObject<JToken>(row.specialSkillData, JsonHelper.TokenSettings);
            return CommonHelper.CreateInstance($"{row.specialSkillClass}Data", [coreData, figures], "Kestrun.Data")
                as SpecialSkillData;
        }
        catch (JsonException error)
        {
            LogHelper.Error($"expression_skill: the specialSkillData of {row.id} can't be read: {error.Message}");
            return null;
        }
    }
}
