using Progress = Kestrun.GlobalContext.ProgressType;

namespace Kestrun.Tests.Core;

public sealed class ProgressInfoTests
{
    private GlobalContext.ProgressInfo mInfo;

    [Fact]
    public void A_new_text_begins_a_new_phase_and_the_same_one_goes_on()
    {
        mInfo.Set("load", 0.2f, Progress.LoadRes, 1);
        mInfo.SetCount(3, 9);
        mInfo.SetError("broken");
        mInfo.Set("load", 0.4f, Progress.LoadRes, 1);
        mInfo.Set(null, 0.5f, Progress.DownloadRes, 1);
        Assert.Equal((3, "broken", "load", 0.5f), (mInfo.curCount, mInfo.error, mInfo.tips, mInfo.progress));
        Assert.Equal(0.4f, mInfo.GetProgressByType(Progress.LoadRes));

        mInfo.Set("next", 0, Progress.Finish, 0.7f);
        Assert.Equal((0, null, Progress.Finish, true), (mInfo.curCount, mInfo.error, mInfo.type, mInfo.autoIncrement));
        Assert.Equal(0, mInfo.GetProgressByType(Progress.LoadRes));
        mInfo.Clear();
        Assert.Equal(0.7f, mInfo.nextProgress);
    }

    [Theory]
    [InlineData("IOException: no data here", "IOException: no d")]
    [InlineData("a bad Exception without more", "a bad Exception without more")]
    [InlineData("at first no error", "at first no error")]
    [InlineData("", "")]
    [InlineData(null, null)]
    public void An_exceptions_text_is_cut_before_its_stack(string? error, string? kept)
    {
        mInfo.SetError(error);
        Assert.Equal((kept, kept is null), (mInfo.error, mInfo.autoIncrement));
        mInfo.SetAutoIncrement(true);
        Assert.Equal(kept is null, mInfo.autoIncrement);
    }

    [Theory]
    [InlineData(0.5f, 3 << 20, 1.5f, 3)]
    [InlineData(0.125f, 1 << 20, 0.12f, 1)]
    public void Sizes_are_shown_in_megabytes_to_two_decimals(float progress, long total, float done, float whole)
    {
        mInfo.SetMB(progress, total);
        Assert.Equal((done, whole), (mInfo.curDecoSize, mInfo.totalDecoSize));
    }
}
