namespace Kestrun.Data;

/// <summary>Evaluates formulas with the properties of an entity. "final_atk" is the same as "atk".</summary>
public sealed class PropParser : ArithParser
{
    public const string FINAL_PREFIX = "final_";

    public PropData? propData;

    public override float GetValue(string word)
    {
        bool hasPrefix = word.StartsWith(FINAL_PREFIX, StringComparison.Ordinal);
        string name = hasPrefix ? word[FINAL_PREFIX.Length..] : word;
        return propData?.GetFloatProp(name, withVariation: true) ?? 0;
    }

    /// <summary>Does nothing, because these formulas only compute a value.</summary>
    public override void SetValue(string word, float value) { }
}
