using Engine;
using Kestrun.Tests.Script;

namespace Kestrun.Tests.Diagnostics;

public sealed class CaseManagerTests : ScriptHostTest
{
    /// <summary>A case that sends records to the scripts. <see cref="RunCase"/> describes its parameters.</summary>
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
    public void A_case_runs_until_another_one_replaces_it_or_the_scene_changes()
    {
        // The case does nothing in its first frame, and sends two records in the second one. Then it waits for two frames,
        // because more than one must pass, and sends the records again.
        RunCase(records: 2, waitFrames: 1, addVector: true);
        Assert.Equal([0, 2, 0, 0, 2, 0], CountRecordsInFrames(6));
        // Each record contains the number 0 and an empty vector.
        Assert.Equal(0, Evaluate<int>("data.levelId"));
        Assert.Equal(0, Evaluate<float>("data.Vect.X"));

        // Without a wait, the next case sends its records in each frame.
        RunCase(records: 3, waitFrames: 0, addVector: false);
        Assert.Equal([0, 3, 3], CountRecordsInFrames(3));

        GlobalContext.caseManager.DoChangeBefore();
        Assert.Equal([0], CountRecordsInFrames(1));

        // There is no case to stop any more, so this logs nothing. Both cases have logged their start and their end.
        KxLuaHelper.StopCase();
        Step(0);
        Assert.Collection(mLog, AssertIsStart, AssertIsEnd, AssertIsStart, AssertIsEnd);
    }

    [Theory]
    [InlineData("TestNothing", "1", "TestNothing class can't find !")]
    // These two classes exist, but the first isn't a case, and the second is the base class of all cases.
    [InlineData("NetworkCase", "1", "NetworkCase class can't find !")]
    [InlineData("BaseCase", "1", "BaseCase class can't find !")]
    [InlineData(CASE, "5|x|0", "value 2 must be a whole number, not \"x\"")]
    [InlineData(CASE, null, "value 1 must be a whole number, not \"\"")]
    public void A_case_that_cannot_start_logs_an_error_and_still_ends_the_last_case(string name, string? parameters, string error)
    {
        KxLuaHelper.RunCase(CASE, "1|0|0");

        KxLuaHelper.RunCase(name, parameters!);

        Assert.Contains(Errors, logged => logged.Contains(error, StringComparison.Ordinal));
        Assert.Equal([0, 0], CountRecordsInFrames(2));
    }

    /// <param name="records">The number of records that the case sends at once.</param>
    /// <param name="waitFrames">The case sends the records again when more than this number of frames have passed.</param>
    /// <param name="addVector">True to add an empty vector to each record.</param>
    private static void RunCase(int records, int waitFrames, bool addVector) =>
        KxLuaHelper.RunCase(CASE, $"{records}|{waitFrames}|{(addVector ? 1 : 0)}");

    private static void AssertIsStart(string line) => Assert.DoesNotContain("is Compelte", line);
    private static void AssertIsEnd(string line) => Assert.Contains($"  {CASE}  is Compelte,use 0", line);

    /// <summary>Runs some frames, and returns how many records the scripts have received in each of them.</summary>
    private int[] CountRecordsInFrames(int frames)
    {
        TakeCalls();
        var counts = new int[frames];
        for (int i = 0; i < frames; i++)
        {
            Step();
            counts[i] = TakeCalls().Count(call => call == "onData 0");
        }
        return counts;
    }
}
