using Xunit;

namespace Kestrun.Tests.Util;

public class ArithParserTests : WorldTest
{
    // The messages of the parser: the format of the expression is wrong, and an operator is unknown.
    private const string WRONG_FORMAT = "表达式格式错误";
    private const string UNKNOWN_OPERATOR = "未知操作符 ";

    [Theory]
    [InlineData("atk = base * 2 + 1", 7)]
    [InlineData("x = -3 + 1", -2)]
    [InlineData("x = 2 * -3", -6)]
    [InlineData("x = 5-3", 2)]
    [InlineData("x = 10 - 4 - 3", 3)]
    [InlineData("x = (1 + 2) * (7 - 3) / 8", 1.5)]
    // Powers are computed from left to right, too.
    [InlineData("x = 2 ^ 3 ^ 2", 64)]
    [InlineData("x = 7 % 3", 1)]
    [InlineData("x = -7 % 3", -1)]
    [InlineData("x = 0.25 * 4", 1)]
    [InlineData("x = 1 / 0", float.PositiveInfinity)]
    public void A_formula_stores_and_returns_its_result(string formula, float expected)
    {
        var parser = new DefalutParser();
        parser.SetProp("base", 3);
        string key = formula[..formula.IndexOf(' ')];

        Assert.Equal(expected, parser.Parse(formula));

        Assert.Equal(key, parser.resultKey);
        Assert.Equal(expected, parser.GetValue(key));
    }

    /// <summary>Formulas in the tables rely on these results.</summary>
    [Theory]
    // The minus sign belongs to the number, because it doesn't follow a number or a name.
    [InlineData("x = (2)-1", -1)]
    // The name of a variable has no digits, so this is the variable "hp" and the number 2.
    [InlineData("x = hp2", 2)]
    [InlineData("x = 1 = 2", 2)]
    // There is no value at all.
    [InlineData("x =", 0)]
    public void A_formula_that_lacks_an_operator_is_reported_and_returns_its_last_value(string formula, float expected)
    {
        var parser = new DefalutParser();
        parser.SetProp("hp", 50);

        Assert.Equal(expected, parser.Parse(formula));

        Assert.Equal(expected, parser.GetValue("x"));
        Assert.Equal(1, CountErrors(WRONG_FORMAT));
    }

    [Theory]
    [InlineData("x = -y", "Lexical:" + WRONG_FORMAT)]
    [InlineData("x = 5 +", "Lexical:" + WRONG_FORMAT)]
    [InlineData("x = 5 , y", "Lexical:" + WRONG_FORMAT)]
    [InlineData("x = 攻击", "Lexical:" + WRONG_FORMAT)]
    [InlineData("x = 5 ( 3", UNKNOWN_OPERATOR + "(")]
    public void An_invalid_formula_returns_0_and_is_reported_each_time(string formula, string error)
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
    public void An_unmatched_closing_parenthesis_throws_an_exception() =>
        Assert.Throws<FormatException>(() => new DefalutParser().Parse("x = 1 + 2)"));

    [Fact]
    public void The_first_part_of_a_formula_is_its_key()
    {
        var parser = new DefalutParser();
        parser.SetProp("base", 3);

        // Without an equals sign, the first part is also a part of the expression.
        Assert.Equal(6, parser.Parse("base * 2"));
        Assert.Equal(6, parser.GetValue("base"));

        // Other parts before the equals sign are ignored.
        parser.Parse("a b = 3");
        Assert.Equal(3, parser.GetValue("a"));

        // An empty formula has no key and no value.
        Assert.Equal(0, parser.Parse("  "));
        Assert.Equal(0, parser.Parse(null));
    }

    [Fact]
    public void A_formula_uses_the_current_values_of_its_variables()
    {
        const string FORMULA = "dmg = unset_power + 1";
        var parser = new DefalutParser();

        Assert.Equal(1, parser.Parse(FORMULA));
        Assert.Equal(1, CountErrors("Can't find the keyword unset_power"));

        parser.SetProp("unset_power", 4);
        Assert.Equal(5, parser.Parse(FORMULA));
    }

    [Fact]
    public void ParseToInt_rounds_the_result_down()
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
