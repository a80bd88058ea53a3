namespace Kestrun.Server;

/// <summary>Formulas of the tables over what a fighter has by nature, without what his buffs add.</summary>
internal sealed class Figures(Fighter fighter) : ArithParser
{
    public override float GetValue(string word) => fighter.GetFigure(word);

    /// <summary>What comes out is for whoever asked.</summary>
    public override void SetValue(string word, float value)
    {
    }
}
