using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>What a level makes of a hero.</summary>
internal static class Strength
{
    private static readonly (string Attribute, string Column)[] mColumns =
    [
        ("hpMax", "base_hpMax"), ("hp", "base_hpMax"), ("atk", "base_atk"), ("def", "base_def"), ("sunder", "base_sunder"),
    ];

    private static readonly JObject mLevels = JObject.Parse(Resources.Read("level_attribute.json"));

    /// <summary>The hero's attributes, as messages have them. He is always well.</summary>
    public static SpObject Describe(Role role)
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("level", role.Level);
        foreach ((string attribute, string column) in mColumns)
            attributes.Insert(attribute, (int)mLevels[$"{role.Level}"]![column]!);
        return attributes;
    }
}
