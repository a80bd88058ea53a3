namespace Kestrun.Data;

/// <summary>Formulas over the properties of an entity. "final_atk" and "atk" are the same one.</summary>
public sealed class PropParser : ArithParser
{
    public const string FINAL = "final_";

    public PropData? propData;

    public override float GetValue(string word) =>
        propData?.GetFloatProp(word.StartsWith(FINAL, StringComparison.Ordinal) ? word[FINAL.Length..] : word, true) ?? 0;

    /// <summary>These formulas only answer questions.</summary>
    public override void SetValue(string word, float value) { }
}
