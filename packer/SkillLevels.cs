using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Adds a first level to each skill that has no row in the table of levels. A skill without a level can't be used. So a
/// new skill only needs a row in the table of skills.
/// </summary>
internal static class SkillLevels
{
    private static readonly string[] mFighterTables =
        [ResourceDefine.PlayerCfg, ResourceDefine.MonsterCfg, ResourceDefine.DeputyCfg, ResourceDefine.PetAttrCfg];
    private static readonly string[] mSkillColumns = ["normalSkillId", "keyboardSkillIds", "skillIds", "normalSkill", "skillId"];

    /// <param name="file">The path of the table of levels. The other tables are in the same folder.</param>
    /// <param name="levels">The rows of that table.</param>
    public static void AddMissingLevels(string file, JObject levels)
    {
        // Each level names its skill in the column "exprId".
        IEnumerable<string> skillsWithLevels = levels.PropertyValues().Select(level => $"{(level as JObject)?["exprId"]}");
        // Some skills only replace another skill while a buff is active. They use the levels of the other skill and
        // need none of their own, unless a fighter also has them directly.
        IEnumerable<JToken> fighters = mFighterTables.SelectMany(table => ReadTable(file, table).PropertyValues());
        IEnumerable<string> skillsOfFighters = fighters.SelectMany(FindSkills);
        IEnumerable<string> replacements = ReadTable(file, ResourceDefine.BuffEffectCfg).PropertyValues()
            .SelectMany(rows => rows.OfType<JObject>())
            .Where(effect => $"{effect["effectType"]}" == $"{BuffEffectType.ChangeSkill}")
            .Select(effect => $"{effect["effectValue2"]}");
        IEnumerable<string> skillsWithoutOwnLevels = replacements.Except(skillsOfFighters);

        IEnumerable<string> skills = ReadTable(file, ResourceDefine.ExpreCfg).Properties().Select(row => row.Name);
        foreach (string skill in skills.Except([.. skillsWithLevels, .. skillsWithoutOwnLevels]))
        {
            if (!int.TryParse(skill, out int id))
                continue;
            // The game finds levels by their columns. The key of the row must only differ from all others.
            levels.Add($"{skill} plain", JObject.FromObject(new { id, level = 1, exprId = id }));
        }
    }

    /// <summary>
    /// Returns the skills in the row of a fighter. Each of the columns contains one skill, a list of skills, or nothing.
    /// </summary>
    private static IEnumerable<string> FindSkills(JToken row) => mSkillColumns
        .Select(column => (row as JObject)?[column])
        .SelectMany(skills => skills is JArray list ? list : (IEnumerable<JToken?>)[skills])
        .Select(skill => $"{skill}");

    /// <summary>
    /// Reads a table. Returns no rows if the table is malformed. The check of that table reports the error.
    /// </summary>
    private static JObject ReadTable(string file, string table)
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
