/*
 * Checks the rules by which ProgressInfo keeps or resets its values when loading moves on. A new
 * text in Set begins a new phase and drops the count, the error and the progress per type, while
 * the same text or null continues the current one. An error and the automatic progress exclude
 * each other: storing an error turns it off, and clearing the error turns it on again.
 */
using Progress = Kestrun.GlobalContext.ProgressType;

namespace Kestrun.Tests.Core;

public sealed class ProgressInfoTests
{
    /// <summary>
    /// Works without being created, because ProgressInfo is a struct, and xUnit makes a new test
    /// object for each test, so it starts with default values. It must not become readonly: the
    /// methods would then change a copy.
    /// </summary>
    private GlobalContext.ProgressInfo mInfo;

    [Fact]
    public void The_same_text_or_none_continues_the_phase()
    {
        mInfo.Set("load", progress: 0.2f, Progress.LoadRes, nextProgress: 1);
        mInfo.SetCount(3, 9);
        mInfo.SetError("broken");

        mInfo.Set("load", progress: 0.4f, Progress.LoadRes, nextProgress: 1);
        // Null keeps the text "load" although the type changes. The 0.5 is stored for DownloadRes,
        // so LoadRes keeps its 0.4.
        mInfo.Set(null, progress: 0.5f, Progress.DownloadRes, nextProgress: 1);

        Assert.Equal("load", mInfo.tips);
        Assert.Equal(3, mInfo.curCount);
        Assert.Equal("broken", mInfo.error);
        Assert.Equal(0.5f, mInfo.progress);
        Assert.Equal(0.4f, mInfo.GetProgressByType(Progress.LoadRes));
    }

    [Fact]
    public void A_new_text_begins_a_new_phase()
    {
        mInfo.Set("load", progress: 0.4f, Progress.LoadRes, nextProgress: 1);
        mInfo.SetCount(3, 9);
        // An error also turns the automatic progress off.
        mInfo.SetError("broken");

        mInfo.Set("next", progress: 0, Progress.Finish, nextProgress: 0.7f);

        Assert.Equal(Progress.Finish, mInfo.type);
        Assert.Equal(0, mInfo.curCount);
        Assert.Null(mInfo.error);
        Assert.True(mInfo.autoIncrement);
        // The 0.4 of the earlier phase must be gone, or the new phase would start with old
        // progress.
        Assert.Equal(0, mInfo.GetProgressByType(Progress.LoadRes));
    }

    [Fact]
    public void Clear_keeps_only_the_progress_at_which_the_next_phase_begins()
    {
        mInfo.Set("load", progress: 0.4f, Progress.LoadRes, nextProgress: 0.7f);

        mInfo.Clear();

        Assert.Null(mInfo.tips);
        Assert.Equal(0, mInfo.progress);
        Assert.Equal(0.7f, mInfo.nextProgress);
    }

    /// <summary>The text is cut at the first "at" after the word "Exception", even in the middle of a word.</summary>
    [Theory]
    [InlineData("IOException: no data here", "IOException: no d")]
    [InlineData("a bad Exception without more", "a bad Exception without more")]
    [InlineData("at first no error", "at first no error")]
    [InlineData("", "")]
    public void An_error_is_stored_without_its_stack_trace_and_stops_the_automatic_progress(string error, string storedError)
    {
        mInfo.SetError(error);
        Assert.Equal(storedError, mInfo.error);
        Assert.False(mInfo.autoIncrement);

        // Switching the automatic progress on has no effect while an error is stored.
        mInfo.SetAutoIncrement(true);
        Assert.False(mInfo.autoIncrement);
    }

    [Fact]
    public void Null_clears_the_error_and_turns_the_automatic_progress_on()
    {
        mInfo.SetError("broken");
        Assert.False(mInfo.autoIncrement);

        mInfo.SetError(null);

        Assert.Null(mInfo.error);
        Assert.True(mInfo.autoIncrement);
    }

    [Theory]
    [InlineData(0.5f, 3, 1.5f)]
    // 0.125 is exactly in the middle, and is rounded to the even digit.
    [InlineData(0.125f, 1, 0.12f)]
    public void Sizes_are_stored_in_megabytes_with_two_decimals(float progress, int totalMegabytes, float currentMegabytes)
    {
        const int MEGABYTE = 1 << 20;

        // For the first case, 0.5 of 3 MB gives 1.5. The product is an int, so test cases must
        // stay below 2048 megabytes.
        mInfo.SetMB(progress, totalMegabytes * MEGABYTE);

        Assert.Equal(currentMegabytes, mInfo.curDecoSize);
        Assert.Equal(totalMegabytes, mInfo.totalDecoSize);
    }
}
