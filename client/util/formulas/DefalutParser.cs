/*
 * Keeps formula variables in a case-sensitive dictionary, where a later value for a name replaces
 * the earlier one; reading an unset name logs an error and yields 0.
 */
namespace Kestrun;

/// <summary>A parser that stores the variables of its formulas itself.</summary>
public class DefalutParser : ArithParser
{
    private readonly Dictionary<string, float> mProp = [];

    public override float GetValue(string word)
    {
        if (mProp.TryGetValue(word, out float value))
            return value;
        LogHelper.Error("Can't find the keyword " + word);
        return 0;
    }

    public override void SetValue(string word, float value) => mProp[word] = value;

    public void SetProp(string word, float value) => SetValue(word, value);
}
