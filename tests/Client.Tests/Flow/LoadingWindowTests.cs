/*
 * Checks the text and the bar that a loading window derives from the global progress information.
 * A test sets GlobalContext.progressInfo and then asks the window for its text, or moves its bar
 * frame by frame. Both the progress information and the bar keep their state between calls, so the
 * order of the calls within a test matters.
 */
using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Game;
using ProgressType = Kestrun.GlobalContext.ProgressType;

namespace Kestrun.Tests.Flow;

/// <summary>Tests how the loading windows show <see cref="GlobalContext.progressInfo"/>.</summary>
public sealed class LoadingWindowTests : ClientTest
{
    private readonly TestWindow mWindow = new();

    public LoadingWindowTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        // This value is static, so what an earlier test left in it must go.
        GlobalContext.progressInfo = default;
        mWindow.Init();
    }

    [Fact]
    public void The_text_changes_until_there_is_an_error()
    {
        GlobalContext.progressInfo.Set("main text", progress: 0, ProgressType.LoadRes, nextProgress: 1);
        GlobalContext.progressInfo.SetExtraTips(["extra 1", "extra 2"]);
        // A call with switchTips moves on to the next text. The main text comes after the extra
        // ones, and then the round begins again.
        Assert.Equal("extra 1", GetText(switchTips: true));
        Assert.Equal("extra 2", GetText(switchTips: true));
        Assert.Equal("main text", GetText(switchTips: true));
        Assert.Equal("extra 1", GetText(switchTips: true));

        GlobalContext.progressInfo.SetError("no disk");
        // Without the error this call would switch to "extra 2". Now the text stays, and the error
        // is added below it.
        Assert.Equal("extra 1\nError: no disk", GetText(switchTips: true));
    }

    [Fact]
    public void The_text_shows_how_much_was_downloaded()
    {
        const int MEGABYTE = 1 << 20;
        const int KILOBYTE = 1 << 10;
        GlobalContext.progressInfo.Set("update", progress: 0, ProgressType.DownloadRes, nextProgress: 1);
        // No sizes are known yet, so the second line is missing even during a download.
        Assert.Equal("update", GetText(switchTips: false, isDownloading: true));

        // The speed is 3 * 1024 / 2 = 1536 bytes, shown as 1.50K. The call also sets the progress
        // to 1M / 4M = 0.25.
        GlobalContext.progressInfo.SetDownloadedInfo(1 * MEGABYTE, 4 * MEGABYTE, 3 * KILOBYTE / 2);

        Assert.Equal("update\n(1.00M/4.00M) 1.50K/s", GetText(switchTips: false, isDownloading: true));
        Assert.Equal(0.25f, GlobalContext.progressInfo.progress);
    }

    [Fact]
    public void The_bar_moves_by_a_tenth_of_the_remaining_distance_in_each_frame()
    {
        const float END = 0.5f;
        GlobalContext.progressInfo.Set("load", progress: 0, ProgressType.LoadRes, nextProgress: END);

        Assert.Equal(0.1f * END, mWindow.MoveBar(), 0.001f);
        // The first frame moves the bar from 0 to 0.05. Then 0.45 remains, and a tenth of it leads
        // to 0.095.
        Assert.Equal(0.1f * END + 0.1f * 0.9f * END, mWindow.MoveBar(), 0.001f);

        // The bar only approaches its end. After these frames the rest is about 0.00001, far below
        // the tolerance.
        for (int i = 0; i < 100; i++)
            mWindow.MoveBar();
        Assert.Equal(END, mWindow.MoveBar(), 0.001f);
    }

    [Fact]
    public void A_download_fills_only_a_part_of_the_remaining_bar_and_never_moves_it_back()
    {
        const float START = 0.5f;
        // A download fills three quarters of the remaining bar. The rest is for the steps after it.
        const float DOWNLOAD_LENGTH = 0.75f * (1 - START);
        GlobalContext.progressInfo.Set("load", progress: 0, ProgressType.LoadRes, nextProgress: START);
        for (int i = 0; i < 100; i++)
            mWindow.MoveBar();
        GlobalContext.progressInfo.Set("update", progress: 0, ProgressType.DownloadRes, nextProgress: 1);
        Assert.Equal(START, mWindow.MoveBar(), 0.001f);

        // During a download the bar follows the progress in a single frame: 0.5 + 0.5 * 0.375 =
        // 0.6875.
        GlobalContext.progressInfo.progress = 0.5f;
        float halfDownloaded = mWindow.MoveBar();
        Assert.Equal(START + 0.5f * DOWNLOAD_LENGTH, halfDownloaded, 0.001f);

        // The download begins again.
        GlobalContext.progressInfo.progress = 0.1f;
        // A progress of 0.1 would mean 0.5375, which is behind the bar, so it stays at 0.6875.
        Assert.Equal(halfDownloaded, mWindow.MoveBar());

        GlobalContext.progressInfo.progress = 1;
        float fullyDownloaded = mWindow.MoveBar();
        Assert.Equal(START + DOWNLOAD_LENGTH, fullyDownloaded, 0.001f);

        // The bar has already passed the end of the next step, so it stays until a later step.
        GlobalContext.progressInfo.Set("load", progress: 1, ProgressType.LoadRes, nextProgress: START);
        Assert.Equal(fullyDownloaded, mWindow.MoveBar());
        GlobalContext.progressInfo.nextProgress = 1;
        // The target is now ahead of 0.875 again. The range includes its ends, so this only
        // excludes a step back or beyond 1.
        Assert.InRange(mWindow.MoveBar(), fullyDownloaded, 1);
    }

    [Fact]
    public void A_tip_is_repeated_only_when_the_player_has_seen_all_tips()
    {
        List<LoadingMsgConfig> tips = [.. Enumerable.Range(1, 6).Select(id => new LoadingMsgConfig { id = id })];
        // No tip has the id 0, so the first round passes the comparison with its predecessor.
        int previousId = 0;
        for (int round = 0; round < 20; round++)
        {
            int[] ids = [.. tips.Select(_ => LoadingTips.ChooseNext(tips).id)];

            Assert.Equal(tips.Count, ids.Distinct().Count());
            // The last tip of a round must not open the next one, or the player would see it twice
            // in a row.
            Assert.NotEqual(previousId, ids[0]);
            previousId = ids[^1];
        }
    }

    [Fact]
    public void A_single_tip_is_always_repeated()
    {
        List<LoadingMsgConfig> tips = [new LoadingMsgConfig { id = 1 }];

        Assert.Equal(1, LoadingTips.ChooseNext(tips).id);
        Assert.Equal(1, LoadingTips.ChooseNext(tips).id);
    }

    /// <summary>
    /// A new builder for each call keeps the previous text out of the result.
    /// </summary>
    private string GetText(bool switchTips, bool isDownloading = false) =>
        mWindow.GetProgressTips(new StringBuilder(), switchTips, showLoadingInfo: isDownloading);

    /// <summary>A loading window that consists only of a bar.</summary>
    private sealed class TestWindow : BaseLodingWindow
    {
        private readonly Slider mBar = new SceneObject("bar", typeof(RectTransform)).AddComponent<Slider>();

        /// <summary>Updates the bar for one frame, and returns its new position.</summary>
        public float MoveBar()
        {
            // Without a percentage the window takes the position from GlobalContext.progressInfo.
            UpdateProgress(percent: null, mBar);
            return mBar.Value;
        }
    }
}
