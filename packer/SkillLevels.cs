using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Nobody can use a skill without its first level. Those that have none in the table of levels get a plain one, so that a
/// new skill is one row.
/// </summary>
internal static class SkillLevels
{
    private static readonly string[] mFighters =
        [ResourceDefine.PlayerCfg, ResourceDefine.MonsterCfg, ResourceDefine.DeputyCfg, ResourceDefine.PetAttrCfg];
    private static readonly string[] mSkillColumns = ["normalSkillId", "keyboardSkillIds", "skillIds", "normalSkill", "skillId"];

    /// <param name="file">The table of levels. The others that count lie beside it.</param>
    /// <param name="levels">Its rows.</param>
    public static void Complete(string file, JObject levels)
    {
        IEnumerable<string> known = levels.PropertyValues().Select(level => $"{(level as JObject)?["exprId"]}");
        // Those that nobody has by himself have the levels of those in whose place they are used.
        IEnumerable<string> standIns = Read(file, ResourceDefine.BuffEffectCfg).PropertyValues()
            .SelectMany(rows => rows.OfType<JObject>())
            .Where(effect => $"{effect["effectType"]}" == $"{BuffEffectType.ChangeSkill}")
            .Select(effect => $"{effect["effectValue2"]}")
            .Except(mFighters.SelectMany(table => Read(file, table).PropertyValues()).SelectMany(FindSkills));
        IEnumerable<string> skills = Read(file, ResourceDefine.ExpreCfg).Properties().Select(row => row.Name);
        foreach (string skill in skills.Except([.. known, .. standIns]))
            if (int.TryParse(skill, out int id))
                levels.Add($"{skill} plain", JObject.FromObject(new { id, level = 1, exprId = id }));
    }

    /// <summary>What a fighter can do by his row.</summary>
    private static IEnumerable<string> FindSkills(JToken row) => mSkillColumns
        .Select(column => (row as JObject)?[column])
        .SelectMany(skills => skills is JArray several ? several : (IEnumerable<JToken?>)[skills])
        .Select(skill => $"{skill}");

    /// <summary>No rows where a table is malformed, which is a problem of its own.</summary>
    private static JObject Read(string file, string table)
    {
        string other = Path.Combine(Path.GetDirectoryName(file)!, $"{table}.json");
        try
        {
            return File.Exists(other) ? JsonAsset.Parse(other, File.ReadAllBytes(other)) : [];
        }
        catch (AssetException)
        {
            return [];
        }
    }
}
