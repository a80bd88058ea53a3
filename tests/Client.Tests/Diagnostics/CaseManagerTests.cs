using Engine;
using Kestrun.Tests.Script;

namespace Kestrun.Tests.Diagnostics;

public sealed class CaseManagerTests : ScriptHostTest
{
    private const string CASE = "TestDataToLuaCase";

    private readonly List<string> mLog = [];

    public CaseManagerTests()
    {
        StartScripts("data = {} function GetOnDataTable() return data end");
        Log.Received += line =>
        {
            if (line.Text.StartsWith("CaseManager:", StringComparison.Ordinal))
                mLog.Add(line.Text);
        };
    }

    [Fact]
    public void A_case_runs_until_another_one_takes_its_place_or_the_scene_changes()
    {
        KxLuaHelper.RunCase(CASE, "2|1|1");
        Assert.Equal([0, 2, 0, 0, 2, 0], CountRecords(6));
        Assert.Equal("0 0.0", Ask<string>("data.levelId .. ' ' .. data.Vect.X"));

        KxLuaHelper.RunCase(CASE, "3|0|0");
        Assert.Equal([0, 3, 3], CountRecords(3));
        GlobalContext.caseManager.DoChangeBefore();
        Assert.Equal([0], CountRecords(1));
        KxLuaHelper.StopCase();
        Step(0);
        Assert.Equal([false, true, false, true], mLog.Select(line => line.Contains($"  {CASE}  is Compelte,use 0")));
    }

    /// <summary>It says why, and the one before it has ended all the same.</summary>
    [Theory]
    [InlineData("TestNothing", "1", "TestNothing class can't find !")]
    [InlineData("NetworkCase", "1", "NetworkCase class can't find !")]
    [InlineData("BaseCase", "1", "BaseCase class can't find !")]
    [InlineData(CASE, "5|x|0", "value 2 must be a whole number, not \"x\"")]
    [InlineData(CASE, null, "value 1 must be a whole number, not \"\"")]
    public void One_that_cannot_begin_leaves_nothing_behind(string name, string? values, string problem)
    {
        KxLuaHelper.RunCase(CASE, "1|0|0");
        KxLuaHelper.RunCase(name, values!);
        Assert.Contains(Errors, error => error.Contains(problem, StringComparison.Ordinal));
        Assert.Equal([0, 0], CountRecords(2));
    }

    /// <summary>How many the scripts got in each frame.</summary>
    private IEnumerable<int> CountRecords(int frames)
    {
        TakeCalls();
        var counts = new int[frames];
        for (int i = 0; i < frames; i++)
        {
            Step();
            counts[i] = TakeCalls().Split("onData 0").Length - 1;
        }
        return counts;
    }
}
