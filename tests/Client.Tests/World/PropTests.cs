using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The properties of a fighter, with the sample game's kinds.</summary>
public sealed class PropTests : SceneTest
{
    private readonly PropData mProps = new();

    public PropTests()
    {
        mProps.scene = NewScene();
        mProps.Create();
    }

    private List<object?> Told(string name)
    {
        List<object?> told = [];
        PropBaseData prop = mProps.GetProp(name)!;
        prop.Bind(_ => told.Add(prop.totalValue));
        return told;
    }

    [Theory]
    [InlineData("hpMax", 1500L)]
    [InlineData("hpMax", 1500)]
    [InlineData("hpMax", 1500f)]
    [InlineData("hpMax", "1500")]
    [InlineData("exp", 1500)]
    [InlineData("speed", 1500L)]
    public void A_number_reads_the_same_in_every_form(string name, object value)
    {
        mProps.SetProp(name, value);

        Assert.Equal(1500, mProps.GetIntProp(name, false));
        Assert.Equal(1500L, mProps.GetLongProp(name));
        Assert.Equal(1500f, mProps.GetFloatProp(name, false));
    }

    [Theory]
    [InlineData("level", "ten", "PropData:level 's valueType is error,valueType = INT,mValue = ten")]
    [InlineData("hideState", 1, "PropData:hideState 's valueType is error,valueType = BOOL,mValue = 1 error = ")]
    [InlineData("exp", "much", "PropData:exp 's valueType is error,valueType = LONG,mValue = much error = ")]
    [InlineData("nonsense", 1, "prop must define in  prop_type.txt !!  prop = nonsense")]
    public void What_does_not_fit_is_reported_and_still_counts_as_a_change(string name, object value, string error)
    {
        var told = Told(name);
        mProps.SetProp(name, value);

        Assert.Single(told);
        Assert.Contains(Errors, line => line.StartsWith(error, StringComparison.Ordinal));
    }

    [Fact]
    public void Life_and_shield_meet_their_new_maximum_whatever_comes_first()
    {
        mProps.Parse(new() { ["hp"] = 500L, ["shield"] = 80, ["hpMax"] = 400L, ["shieldMax"] = 90, ["atk"] = null });

        Assert.Equal(400, mProps.GetLongProp("hp"));
        Assert.Equal(80, mProps.GetLongProp("shield"));
        Assert.Equal(1, CountErrors("key = atk is null"));
    }

    [Theory]
    [InlineData("hp", 10, 1000, "hp", -30.5f, -10, 0)]
    [InlineData("hp", 10, 1000, "hp", 0.2f, 1, 11)]
    [InlineData("hp", 990, 1000, "hp", 50, 10, 1000)]
    [InlineData("hp", 900, 1000, "hpMax", 100, 100, 1000)]
    [InlineData("hp", 900, 1000, "hpMax", -1200, -1200, 0)]
    [InlineData("shield", 50, 1000, "shieldMax", 100, 100, 250)]
    public void Adding_keeps_to_the_limits_and_tells_what_came_of_it(
        string limited, int before, int maximum, string added, float step, float applied, int after)
    {
        mProps.Parse(new() { [limited + "Max"] = maximum, [limited] = before });

        Assert.Equal(applied, mProps.AddVar(added, step));
        Assert.Equal(after, mProps.GetLongProp(limited));
        Assert.Equal(added == limited ? 0 : step, mProps.GetVar(added));
    }

    /// <summary>A guardian may have more life than other numbers can hold.</summary>
    [Fact]
    public void Life_beyond_all_other_numbers_bears_a_higher_maximum()
    {
        const long LIFE = 5_000_000_000;
        mProps.Parse(new() { ["hpMax"] = LIFE, ["hp"] = LIFE });
        mProps.AddVar("hpMax", 100);
        Assert.Equal(LIFE + 100, mProps.GetLongProp("hp"));
        Assert.Equal(int.MaxValue, mProps.GetProp("hpMax")!.totalValue);
        mProps.AddVar("hpMax", -100);
        Assert.Equal(LIFE, mProps.GetLongProp("hp"));
    }

    [Fact]
    public void Equal_values_change_nothing_unless_the_property_wants_every_one()
    {
        var told = Told("exp");
        mProps.SetProp("exp", 5);
        mProps.SetProp("exp", 5);
        mProps.SetProp("exp", 5L);
        Assert.Equal([5L, 5L], told);

        mProps.GetProp("exp")!.alwaysUpdate = true;
        mProps.SetProp("exp", 5L);
        Assert.Equal(3, told.Count);
    }

    [Fact]
    public void The_scripts_get_numbers_with_their_variation_and_never_below_zero()
    {
        mProps.SetProp("speed", 4.5f);
        mProps.SetProp("atk", 10);
        mProps.AddVar("speed", 2);
        mProps.AddVar("atk", -30);

        Assert.Equal(6.5f, mProps.GetProp("speed")!.totalValue);
        Assert.Equal(0, mProps.GetProp("atk")!.totalValue);
        Assert.Equal(-20, mProps.GetIntProp("atk", true));
        Assert.Equal(10, mProps.GetIntProp("atk", false));
    }

    [Fact]
    public void A_burst_of_changes_asks_once_to_be_handed_over()
    {
        mProps.SetNotifyType(PropNotifyType.ALL);
        mProps.GenAysnList();
        mProps.SetProp("level", 3);
        Step(4);
        mProps.SetProp("level", 4);
        Step(4);
        Assert.False(mProps.IsNeedAsyn());
        Step(4);
        Assert.True(mProps.IsNeedAsyn());
        Assert.False(mProps.IsNeedAsyn());

        Assert.Equal([("level", 4), ("id", 0L)], mProps.GenAysnList().Select(record => (record.key, record.value!)));
        Assert.Empty(mProps.GenAysnList());
    }

    [Fact]
    public void Formulas_read_properties_with_their_variation()
    {
        mProps.SetProp("atk", 100);
        mProps.AddVar("atk", 20);

        Assert.Equal(60, new PropParser { propData = mProps }.Parse("half = final_atk * 0.5"));
        Assert.Equal(0, new PropParser().Parse("half = atk * 0.5"));
    }
}
