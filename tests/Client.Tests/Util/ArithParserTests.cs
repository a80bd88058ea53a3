using Xunit;

namespace Kestrun.Tests.Util;

public class ArithParserTests : WorldTest
{
    [Theory]
    [InlineData("atk = base * 2 + 1", 7)]
    [InlineData("x = -3 + 1", -2)]
    [InlineData("x = 2 * -3", -6)]
    [InlineData("x = 5-3", 2)]
    [InlineData("x = 10 - 4 - 3", 3)]
    [InlineData("x = (1 + 2) * (7 - 3) / 8", 1.5)]
    [InlineData("x = 2 ^ 3 ^ 2", 64)]
    [InlineData("x = 7 % 3", 1)]
    [InlineData("x = -7 % 3", -1)]
    [InlineData("x = 0.25 * 4", 1)]
    [InlineData("x = 1 / 0", float.PositiveInfinity)]
    public void A_formula_stores_and_returns_its_result(string formula, float expected)
    {
        var parser = new DefalutParser();
        parser.SetProp("base", 3);

        Assert.Equal(expected, parser.Parse(formula));
        Assert.Equal(formula[..formula.IndexOf(' ')], parser.resultKey);
        Assert.Equal(expected, parser.GetValue(parser.resultKey));
    }

    // The tables hold formulas written for these readings.
    [Theory]
    [InlineData("x = (2)-1", -1)]
    [InlineData("x = hp2", 2)]
    [InlineData("x = 1 = 2", 2)]
    [InlineData("x =", 0)]
    public void Values_without_an_operator_between_them_give_the_last_one(string formula, float expected)
    {
        var parser = new DefalutParser();
        parser.SetProp("hp", 50);

        Assert.Equal(expected, parser.Parse(formula));
        Assert.Equal(expected, parser.GetValue("x"));
        Assert.Equal(1, CountErrors("表达式格式错误"));
    }

    [Theory]
    [InlineData("x = -y", "Lexical:表达式格式错误")]
    [InlineData("x = 5 +", "Lexical:表达式格式错误")]
    [InlineData("x = 5 , y", "Lexical:表达式格式错误")]
    [InlineData("x = 攻击", "Lexical:表达式格式错误")]
    [InlineData("x = 5 ( 3", "未知操作符 (")]
    public void A_malformed_formula_is_reported_each_time_and_worth_0(string formula, string error)
    {
        var parser = new DefalutParser();
        parser.SetProp("y", 1);
        parser.SetProp("x", 9);

        parser.Parse(formula);
        Assert.Equal(0, parser.Parse(formula));
        Assert.Equal(0, parser.GetValue("x"));
        Assert.Equal(2, CountErrors(error));
    }

    [Fact]
    public void A_closing_parenthesis_too_many_is_an_error() =>
        Assert.Throws<FormatException>(() => new DefalutParser().Parse("x = 1 + 2)"));

    [Fact]
    public void The_first_piece_is_the_key()
    {
        var parser = new DefalutParser();
        parser.SetProp("base", 3);

        Assert.Equal(6, parser.Parse("base * 2"));
        Assert.Equal(6, parser.GetValue("base"));
        parser.Parse("a b = 3");
        Assert.Equal(3, parser.GetValue("a"));
        Assert.Equal(0, parser.Parse("  "));
        Assert.Equal(0, parser.Parse(null));
    }

    [Fact]
    public void Variables_are_looked_up_afresh_each_time()
    {
        var parser = new DefalutParser();

        Assert.Equal(1, parser.Parse("dmg = unset_power + 1"));
        Assert.Equal(1, CountErrors("Can't find the keyword unset_power"));
        parser.SetProp("unset_power", 4);
        Assert.Equal(5, parser.Parse("dmg = unset_power + 1"));
    }

    [Fact]
    public void Whole_results_round_down()
    {
        Assert.Equal(-1, new DefalutParser().ParseToInt("x = -0.5"));
        Assert.Equal(2, new DefalutParser().ParseToInt("x = 2.9"));
    }

    [Fact]
    public void Evaluating_a_known_formula_allocates_nothing()
    {
        var parser = new DefalutParser();
        parser.SetProp("atk", 10);
        Allocations.AssertNone(() => parser.Parse("dmg = (atk * 1.5 - 3) ^ 2 / 4"));
    }
}
