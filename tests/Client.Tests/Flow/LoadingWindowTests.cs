using System.Text;
using Engine;
using Kestrun.Config;
using Kestrun.Game;
using ProgressType = Kestrun.GlobalContext.ProgressType;

namespace Kestrun.Tests.Flow;

/// <summary>What the loading windows make of the progress record.</summary>
public sealed class LoadingWindowTests : ClientTest
{
    private readonly Window mWindow = new();

    public LoadingWindowTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.progressInfo = default;
        mWindow.Init();
    }

    [Fact]
    public void Texts_take_turns_until_something_goes_wrong()
    {
        GlobalContext.progressInfo.Set("main", 0, ProgressType.LoadRes, 1);
        GlobalContext.progressInfo.SetExtraTips(["one", "two"]);
        Assert.Equal(["one", "two", "main", "one"], Enumerable.Range(0, 4).Select(_ => Tips(isNext: true)));
        GlobalContext.progressInfo.SetError("no disk");
        Assert.Equal("one\nError: no disk", Tips(isNext: true));
    }

    [Fact]
    public void A_download_shows_its_size_and_moves_the_bar()
    {
        GlobalContext.progressInfo.Set("update", 0, ProgressType.DownloadRes, 1);
        Assert.Equal("update", Tips(isNext: false, isDownloading: true));
        GlobalContext.progressInfo.SetDownloadedInfo(1 << 20, 1 << 22, 1536);
        Assert.Equal("update\n(1.00M/4.00M) 1.50K/s", Tips(isNext: false, isDownloading: true));
        Assert.Equal(0.25f, GlobalContext.progressInfo.progress);
    }

    [Fact]
    public void The_bar_glides_on_gives_a_download_its_part_and_never_runs_back()
    {
        GlobalContext.progressInfo.Set("load", 0, ProgressType.LoadRes, 0.5f);
        Assert.Equal(0.05f, mWindow.Move(), 0.001f);
        Assert.Equal(0.095f, mWindow.Move(), 0.001f);
        for (int i = 0; i < 100; i++)
            mWindow.Move();

        GlobalContext.progressInfo.Set("update", 0, ProgressType.DownloadRes, 1);
        Assert.Equal(0.5f, mWindow.Move(), 0.001f);
        GlobalContext.progressInfo.progress = 0.5f;
        float half = mWindow.Move();
        Assert.InRange(half, 0.6f, 0.8f);
        GlobalContext.progressInfo.progress = 0.1f;
        Assert.Equal(half, mWindow.Move());
        GlobalContext.progressInfo.progress = 1;
        float whole = mWindow.Move();
        Assert.InRange(whole, half, 0.95f);

        GlobalContext.progressInfo.Set("load", 1, ProgressType.LoadRes, 0.6f);
        Assert.Equal(whole, mWindow.Move());
        GlobalContext.progressInfo.nextProgress = 1;
        Assert.InRange(mWindow.Move(), whole, 1);
    }

    [Fact]
    public void Each_tip_is_new_until_the_player_has_seen_them_all()
    {
        List<LoadingMsgConfig> rows = [.. Enumerable.Range(1, 6).Select(id => new LoadingMsgConfig { id = id })];
        int last = 0;
        for (int round = 0; round < 20; round++)
        {
            int[] seen = [.. rows.Select(_ => LoadingTips.ChooseNext(rows).id)];
            Assert.Equal(rows.Count, seen.Distinct().Count());
            Assert.NotEqual(last, seen[0]);
            last = seen[^1];
        }
        Assert.Equal([1, 1], Enumerable.Range(0, 2).Select(_ => LoadingTips.ChooseNext(rows[..1]).id));
    }

    private string Tips(bool isNext, bool isDownloading = false) =>
        mWindow.GetProgressTips(new StringBuilder(), isNext, isDownloading);

    private sealed class Window : BaseLodingWindow
    {
        private readonly Slider mBar = new SceneObject("bar", typeof(RectTransform)).AddComponent<Slider>();

        public float Move()
        {
            UpdateProgress(null, mBar);
            return mBar.Value;
        }
    }
}
