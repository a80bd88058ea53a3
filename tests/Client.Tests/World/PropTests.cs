using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The properties of an entity, with the types from the sample game's tables.</summary>
public sealed class PropTests : SceneTest
{
    private readonly PropData mProps = new();

    public PropTests()
    {
        mProps.scene = CreateScene();
        mProps.Create();
    }

    /// <summary>Returns a list to which the value of a property is added whenever its handlers are called.</summary>
    private List<object?> RecordChanges(string name)
    {
        List<object?> values = [];
        PropBaseData prop = mProps.GetProp(name)!;
        prop.Bind(_ => values.Add(prop.totalValue));
        return values;
    }

    [Theory]
    [InlineData("hpMax", 1500L)]
    [InlineData("hpMax", 1500)]
    [InlineData("hpMax", 1500f)]
    [InlineData("hpMax", "1500")]
    [InlineData("exp", 1500)]
    [InlineData("speed", 1500L)]
    public void A_number_can_be_set_and_read_in_any_type(string name, object value)
    {
        mProps.SetProp(name, value);

        Assert.Equal(1500, mProps.GetIntProp(name, withVariation: false));
        Assert.Equal(1500L, mProps.GetLongProp(name));
        Assert.Equal(1500f, mProps.GetFloatProp(name, withVariation: false));
    }

    [Theory]
    [InlineData("level", "ten", "PropData:level 's valueType is error,valueType = INT,mValue = ten")]
    [InlineData("hideState", 1, "PropData:hideState 's valueType is error,valueType = BOOL,mValue = 1 error = ")]
    [InlineData("exp", "much", "PropData:exp 's valueType is error,valueType = LONG,mValue = much error = ")]
    [InlineData("nonsense", 1, "prop must define in  prop_type.txt !!  prop = nonsense")]
    public void A_value_of_a_wrong_type_is_logged_and_still_counts_as_a_change(string name, object value, string error)
    {
        List<object?> changes = RecordChanges(name);

        mProps.SetProp(name, value);

        Assert.Single(changes);
        Assert.Contains(Errors, line => line.StartsWith(error, StringComparison.Ordinal));
    }

    [Fact]
    public void A_new_maximum_limits_health_and_shield_even_if_it_comes_after_them()
    {
        mProps.Parse(new() { ["hp"] = 500L, ["shield"] = 80, ["hpMax"] = 400L, ["shieldMax"] = 90, ["atk"] = null });

        Assert.Equal(400, mProps.GetLongProp("hp"));
        Assert.Equal(80, mProps.GetLongProp("shield"));
        Assert.Equal(1, CountErrors("key = atk is null"));
    }

    /// <param name="limited">The property that has a limit: the health or the shield. Its maximum is 1000.</param>
    /// <param name="before">The value of the limited property at first.</param>
    /// <param name="property">The property to which a value is added.</param>
    /// <param name="added">The value, which is rounded up.</param>
    /// <param name="actualChange">The change that AddVar returns.</param>
    /// <param name="after">The value of the limited property at the end.</param>
    [Theory]
    // The health can't fall below 0 or rise above 1000.
    [InlineData("hp", 10, "hp", -30.5f, -10, 0)]
    [InlineData("hp", 990, "hp", 50, 10, 1000)]
    // 0.2 is rounded up to 1.
    [InlineData("hp", 10, "hp", 0.2f, 1, 11)]
    // The health changes by the same value as its maximum.
    [InlineData("hp", 900, "hpMax", 100, 100, 1000)]
    // The maximum would be -200 now, which counts as 0.
    [InlineData("hp", 900, "hpMax", -1200, -1200, 0)]
    // A higher maximum adds twice as much to the shield.
    [InlineData("shield", 50, "shieldMax", 100, 100, 250)]
    public void Adding_to_health_or_shield_keeps_them_within_their_limits(
        string limited, int before, string property, float added, float actualChange, int after)
    {
        const int MAXIMUM = 1000;
        mProps.Parse(new() { [limited + "Max"] = MAXIMUM, [limited] = before });

        Assert.Equal(actualChange, mProps.AddVar(property, added));

        Assert.Equal(after, mProps.GetLongProp(limited));
        // Only a maximum has a variation. Health and shield themselves are changed directly.
        Assert.Equal(property == limited ? 0 : added, mProps.GetVar(property));
    }

    [Fact]
    public void A_maximum_health_beyond_32_bits_can_be_changed()
    {
        const long HEALTH = 5_000_000_000;
        mProps.Parse(new() { ["hpMax"] = HEALTH, ["hp"] = HEALTH });

        // The health changes together with its maximum.
        mProps.AddVar("hpMax", 100);
        Assert.Equal(HEALTH + 100, mProps.GetLongProp("hp"));
        // The scripts receive the maximum as a 32-bit number.
        Assert.Equal(int.MaxValue, mProps.GetProp("hpMax")!.totalValue);

        mProps.AddVar("hpMax", -100);
        Assert.Equal(HEALTH, mProps.GetLongProp("hp"));
    }

    [Fact]
    public void Setting_the_same_value_again_is_a_change_only_for_some_properties()
    {
        // This property is stored as a 64-bit number, whatever type is assigned.
        List<object?> changes = RecordChanges("exp");

        mProps.SetProp("exp", 5);
        mProps.SetProp("exp", 5);
        // The same number in another type is a change.
        mProps.SetProp("exp", 5L);
        Assert.Equal([5L, 5L], changes);

        mProps.GetProp("exp")!.alwaysUpdate = true;
        mProps.SetProp("exp", 5L);
        Assert.Equal(3, changes.Count);
    }

    [Fact]
    public void Scripts_receive_numbers_with_their_variation_but_never_below_zero()
    {
        mProps.SetProp("speed", 4.5f);
        mProps.SetProp("atk", 10);

        mProps.AddVar("speed", 2);
        mProps.AddVar("atk", -30);

        // Scripts receive the total value.
        Assert.Equal(4.5f + 2, mProps.GetProp("speed")!.totalValue);
        Assert.Equal(0, mProps.GetProp("atk")!.totalValue);
        // The client's own code also receives negative numbers.
        Assert.Equal(10 - 30, mProps.GetIntProp("atk", withVariation: true));
        Assert.Equal(10, mProps.GetIntProp("atk", withVariation: false));
    }

    [Fact]
    public void Changes_in_quick_succession_are_sent_to_the_scripts_together()
    {
        // Changes are sent when there was no further change for six frames (0.2 seconds).
        const int FEWER_FRAMES_THAN_DELAY = 4;
        mProps.SetNotifyType(PropNotifyType.ALL);
        mProps.GenAysnList();

        mProps.SetProp("level", 3);
        Step(FEWER_FRAMES_THAN_DELAY);
        // This starts the delay again.
        mProps.SetProp("level", 4);
        Step(FEWER_FRAMES_THAN_DELAY);
        Assert.False(mProps.IsNeedAsyn());

        Step(FEWER_FRAMES_THAN_DELAY);
        Assert.True(mProps.IsNeedAsyn());
        Assert.False(mProps.IsNeedAsyn());
        // After the changes, scripts receive the ID of the entity, which is 0 here.
        Assert.Equal([("level", 4), ("id", 0L)], mProps.GenAysnList().Select(record => (record.key, record.value!)));
        Assert.Empty(mProps.GenAysnList());
    }

    [Fact]
    public void Formulas_read_properties_with_their_variation()
    {
        mProps.SetProp("atk", 100);
        mProps.AddVar("atk", 20);

        Assert.Equal((100 + 20) * 0.5f, new PropParser { propData = mProps }.Parse("half = final_atk * 0.5"));
        Assert.Equal(0, new PropParser().Parse("half = atk * 0.5"));
    }
}
