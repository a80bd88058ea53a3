using System.Security.Cryptography;
using Engine;
using Kestrun.Game;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>Whole starts of the client against its local server, which has a newer version.</summary>
public sealed class HotUpdateTests : WorldTest
{
    // Made before the engine starts, for that asks for its folders.
    private readonly SampleGame mGame = new();
    /// <summary>What the server had been asked for when the client started.</summary>
    private int mAskedBefore;

    public HotUpdateTests()
    {
        GlobalContext.isTestUpdate = true;
        // The sample has no pictures to show there.
        Scenes.Define("loading", () => { });
        Scenes.Define("login", () => { });
    }

    protected override HostOptions Options => new() { PackagePath = mGame.Package, DataPath = mGame.Data };

    [Fact]
    public void What_changed_is_fetched_and_used_and_the_next_start_fetches_nothing()
    {
        mGame.PublishUpdate();
        var progress = new List<float>();
        StartClient(() =>
        {
            if (GlobalContext.progressInfo.type == GlobalContext.ProgressType.DownloadRes)
                progress.Add((float)GlobalContext.progressInfo.downloadedSize / GlobalContext.progressInfo.totalSize);
        });
        Assert.Equal(
            ["Resources", "lua.assets", "resources_config.assets", "resources_new.assets", "resources_part0.assets",
                "resources_part1.assets", "resources_part2.assets", "resources_part3.assets"],
            FetchedFiles());
        Assert.Equal(progress.Order(), progress);
        Assert.Equal(1, progress[^1]);
        CheckVersion2();

        Restart();
        Assert.Empty(FetchedFiles());
        CheckVersion2();
        Assert.Empty(Directory.GetFiles(Path.Combine(mGame.Writable, "Updated/Resources")));
    }

    /// <summary>A wrong version may have lost them.</summary>
    [Fact]
    public void A_game_that_never_had_texts_gets_its_updates_too()
    {
        Directory.Delete(Path.Combine(mGame.Content, "resources/Config/Msg"), recursive: true);
        mGame.Publish(1);
        mGame.PublishUpdate();
        StartClient();
        CheckVersion2();
        Restart();
        CheckVersion2();
    }

    /// <summary>The first one takes nobody's place yet.</summary>
    [Fact]
    public void A_second_update_replaces_what_the_game_has_open()
    {
        using var windows = new WindowsFiles();
        mGame.PublishUpdate();
        StartClient();
        for (int i = 0; i < 4; i++)
            mGame.Put($"resources/Part{i}/part.txt", $"part {i} of version 3");
        mGame.Publish(3);
        // The login's window has opened.
        GlobalContext.verMgr.EndStart(isInPlace: false);
        GlobalContext.appMgr.Relogin(false);
        Until(() => Prefs.GetText("sd_version") == "3" && !GlobalContext.chainNodeMgr.activeNodes.Any(), "the update");
        Assert.Equal("part 3 of version 3", ResourceHelper.LoadTxt("Part3/part.txt"));
        Assert.True(windows.Refused > 0);
    }

    [Theory]
    [InlineData(WebTrouble.CutOff, "part3", 2)]
    [InlineData(WebTrouble.CutOff, "version.7z", 1)]
    [InlineData(WebTrouble.Silence, "version.7z", 1)]
    [InlineData(WebTrouble.Corrupt, "part3", 2)]
    [InlineData(WebTrouble.Refuse, "part", 3)]
    [InlineData(WebTrouble.Page, "part", 3)]
    public void Troubled_answers_are_asked_for_again(WebTrouble trouble, string path, int times)
    {
        mGame.PublishUpdate();
        mGame.Server.Faults.Add(new WebFault(trouble, path, times));
        StartClient();
        CheckVersion2();
    }

    [Fact]
    public void A_file_that_one_version_drops_and_a_later_one_brings_back_is_fetched_again()
    {
        mGame.Put("resources/Late/late.txt", "late");
        mGame.Publish(2);
        StartClient();
        Directory.Delete(Path.Combine(mGame.Content, "resources/Late"), recursive: true);
        mGame.Publish(3);
        Restart();
        Assert.False(File.Exists(Path.Combine(mGame.Writable, "Resources/resources_late.assets")));
        mGame.Put("resources/Late/late.txt", "late");
        mGame.Publish(4);
        Restart();
        Assert.Contains("resources_late.assets", FetchedFiles());
        Assert.True(File.Exists(Path.Combine(mGame.Writable, "Resources/resources_late.assets")));
    }

    [Fact]
    public void Without_the_record_of_downloads_the_packages_older_files_do_not_count()
    {
        mGame.PublishUpdate();
        StartClient();
        File.Delete(Path.Combine(mGame.Writable, "Updated/files_updated.txt"));
        Restart();
        Assert.Contains("resources_part1.assets", FetchedFiles());
        Assert.DoesNotContain("resources_part4.assets", FetchedFiles());
        CheckVersion2();
    }

    [Fact]
    public void An_update_that_somebody_else_has_signed_is_not_taken()
    {
        ExpectErrors("signature", "UI camera", "Nobody could be asked");
        mGame.PublishUpdate();
        GlobalContext.Init(ContextType.Start);
        KeyValueConfig platform = GlobalContext.logManager.GetPlatFormCfg();
        using var other = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        platform.SetValue(CipherKeys.UPDATE, Convert.ToBase64String(other.ExportSubjectPublicKeyInfo()));
        GlobalContext.chainNodeMgr.Run();
        Until(() => GlobalContext.progressInfo.error is not null);
        Assert.Contains("signature", Errors[0]);
        Assert.Empty(FetchedFiles());
        Assert.Null(GlobalContext.verMgr.GetFileVerInfo("resources_new"));
    }

    [Theory]
    [InlineData(1, false)]
    [InlineData(2, true)]
    public void An_old_version_counts_as_a_new_one_only_if_the_publisher_says_so(ulong signedVersion, bool isTaken)
    {
        ExpectErrors("signature", "UI camera", "Nobody could be asked");
        mGame.ForgeUpdate(signedVersion);
        GlobalContext.Init(ContextType.Start);
        string record = GlobalContext.appMgr.fileUpdatePath;
        File.WriteAllText(record, "");
        GlobalContext.chainNodeMgr.Run();
        Until(() => GlobalContext.progressInfo.error is not null || Prefs.GetText("sd_version") == "2");
        Assert.Equal(isTaken, GlobalContext.progressInfo.error is null);
        Assert.Equal(isTaken, Errors.Count == 0);
        // Whatever else came with it is gone.
        Assert.Equal([record], CommonHelper.GetAllFileFullPaths(GlobalContext.appMgr.updatePath));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_download_that_the_disk_has_lost_is_fetched_again(bool isGone)
    {
        ExpectErrors("can't be opened");
        mGame.PublishUpdate();
        StartClient();
        string config = Path.Combine(mGame.Writable, "Resources/resources_config.assets");
        if (isGone)
            File.Delete(config);
        else
            File.WriteAllText(config, "no bundle");
        Restart();
        Assert.Equal(["resources_config.assets"], FetchedFiles());
        CheckVersion2();
        Assert.Equal(isGone ? 0 : 1, Errors.Count);
    }

    [Fact]
    public void A_still_newer_version_takes_the_place_of_one_that_has_not_come_whole()
    {
        mGame.Put("tables/initial_package.json", """{ "resources_late.assets": { "grade": 1 } }""");
        mGame.Put("resources/Late/late.txt", "late 2");
        mGame.Publish(2);
        StartClient();
        Assert.Equal(1, GlobalContext.verMgr.GetMissingABsCount());
        Assert.Equal("1", Prefs.GetText("sd_version"));

        mGame.Put("resources/Late/late.txt", "late 3");
        mGame.Publish(3);
        GlobalContext.downloadMgr.DownloadAllMissingABs();
        GlobalContext.verMgr.SetServerVersion(1, 3);
        Routine update = KxCoroutine.Execute(GlobalContext.verMgr.LoadUpdateVersionFile(0))!;
        Until(() => update.IsDone);
        GlobalContext.downloadMgr.DownloadAllMissingABs();
        Until(() => Prefs.GetText("sd_version") == "3");
        string file = Path.Combine(mGame.Writable, "Resources/resources_late.assets");
        Assert.Equal(mGame.ReadVersion(3)["Resources/resources_late.assets"], CommonHelper.GetFileMD5(file));
    }

    /// <summary>Without the new file, which nobody misses.</summary>
    [Fact]
    public void Old_content_as_a_new_version_comes_out_of_the_package_and_stays()
    {
        mGame.PublishUpdate();
        StartClient();
        CheckVersion2();
        mGame.PutVersion1();
        Directory.Delete(Path.Combine(mGame.Content, "resources/New"), recursive: true);
        mGame.Publish(3);
        mAskedBefore = mGame.Server.Asked.Count;
        GlobalContext.appMgr.Relogin(false);
        Until(() => Prefs.GetText("sd_version") == "3" && !GlobalContext.chainNodeMgr.activeNodes.Any(), "another login");
        for (int i = 0; i < 2; i++)
        {
            Assert.Empty(FetchedFiles());
            Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));
            Assert.Equal(0, ConfigHelper.GetParamConfig()!.GetInt("news", 0));
            // The last start asks no server.
            GlobalContext.isTestUpdate = false;
            Restart();
        }
        Assert.Empty(Directory.GetFiles(Path.Combine(mGame.Writable, "Resources")));
    }

    [Fact]
    public void A_newer_package_goes_before_older_downloads()
    {
        mGame.PublishUpdate();
        StartClient();
        mGame.Put("resources/Part1/part.txt", "part 1 of version 3");
        mGame.Put("publish.json", File.ReadAllText(Path.Combine(mGame.Content, "publish.json")).Replace("2,", "3,"));
        Assert.Empty(Kestrun.Packer.Publisher.Publish(mGame.Content, mGame.Output).Problems);
        GlobalContext.isTestUpdate = false;
        for (int i = 0; i < 2; i++)
        {
            Restart();
            Assert.Equal("part 1 of version 3", ResourceHelper.LoadTxt("Part1/part.txt"));
            Assert.EndsWith("part 3 of version 2", ResourceHelper.LoadTxt("Part3/part.txt"));
        }
    }

    /// <summary>As after the build's output was deleted: the keys are others, the number is the same.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Another_package_goes_before_downloads_for_the_last_one_also_when_its_number_is_no_higher(bool hasNewKeys)
    {
        mGame.PublishUpdate();
        StartClient();
        CheckVersion2();
        for (int i = 0; i < 4; i++)
            mGame.Put($"resources/Part{i}/part.txt", $"part {i} of version 1");
        if (hasNewKeys)
            Directory.Delete(mGame.Output, recursive: true);
        mGame.Publish(1);
        for (int i = 0; i < 2; i++)
        {
            Restart();
            Assert.Equal("part 0 of version 1", ResourceHelper.LoadTxt("Part0/part.txt"));
            Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));
            Assert.Empty(FetchedFiles());
        }
    }

    [Theory]
    [InlineData("static/md5")]
    [InlineData("version.7z")]
    [InlineData("resources_config.assets")]
    [InlineData("lua.assets")]
    [InlineData("part3.assets")]
    public void Another_login_during_an_update_goes_on_with_it(string answer)
    {
        mGame.PublishUpdate();
        var hold = new WebFault(WebTrouble.Hold, answer, 1) { Byte = 1 };
        mGame.Server.Faults.Add(hold);
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        Until(() => hold.Held.IsCompleted, "the answer that doesn't come");
        GlobalContext.appMgr.Relogin(false);
        UntilLoaded();
        CheckVersion2();
    }

    /// <summary>One bit is enough, wherever it lies.</summary>
    [Fact]
    public void A_download_with_a_damaged_asset_is_fetched_again_with_the_next_login()
    {
        ExpectErrors("damaged", "UI camera", "Nobody could be asked");
        mGame.PublishUpdate();
        StartClient();
        string file = FlipBit(Path.Combine(mGame.Writable, "Resources/resources_part3.assets"), "part 3");
        Restart();
        Assert.Equal("", ResourceHelper.LoadTxt("Part3/part.txt"));
        Until(() => Scenes.ActiveName == "loading" && !GlobalContext.chainNodeMgr.activeNodes.Any(), "another login");
        GlobalContext.chainNodeMgr.Run();
        Until(() => FetchedFiles().Any(), "another download");
        UntilLoaded();
        Until(() => ResourceHelper.LoadTxt("Part3/part.txt") != "", "the text");
        Assert.Equal(["resources_part3.assets"], FetchedFiles());
        CheckVersion2();
        Assert.Contains(Errors, error => error.Contains(file));
    }

    [Theory]
    [InlineData("gone")]
    [InlineData("empty")]
    [InlineData("changed")]
    public void A_damaged_list_of_the_last_update_keeps_nobody_out_and_is_fetched_again(string damage)
    {
        mGame.PublishUpdate();
        StartClient();
        string file = Path.Combine(mGame.Writable, "version.txt");
        if (damage == "changed")
            FlipBit(file, "resources_config_stream");
        else
            File.WriteAllText(file, "");
        if (damage == "gone")
            File.Delete(file);
        // Nobody asks the server, so there is only the package.
        GlobalContext.isTestUpdate = false;
        Restart();
        Assert.Equal("part 0 of version 1", ResourceHelper.LoadTxt("Part0/part.txt"));
        GlobalContext.isTestUpdate = true;
        Restart();
        Assert.Empty(FetchedFiles());
        CheckVersion2();
    }

    [Fact]
    public void A_damaged_file_of_the_package_is_named()
    {
        ExpectErrors("damaged", "UI camera", "Nobody could be asked");
        string file = FlipBit(Path.Combine(mGame.Package, "Windows/Resources/resources_part4.assets"), "part 4");
        StartClient();
        Assert.Equal("", ResourceHelper.LoadTxt("Part4/part.txt"));
        Until(() => Errors.Exists(error => error.Contains(file) && error.Contains("install the game again")), "the name");
    }

    public override void Dispose()
    {
        base.Dispose();
        mGame.Dispose();
    }

    private void Restart()
    {
        if (GlobalContext.currContextType != ContextType.None)
            GlobalContext.Clean();
        Step();
        StartClient();
    }

    /// <summary>Runs the client until the bundles of the login are in memory.</summary>
    private void StartClient(Action? eachFrame = null)
    {
        mAskedBefore = mGame.Server.Asked.Count;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        UntilLoaded(eachFrame);
    }

    private void UntilLoaded(Action? eachFrame = null) => Until(() =>
        {
            eachFrame?.Invoke();
            return Enumerable.Range(0, 6).All(i => GlobalContext.resMgr.IsAbLoaded($"resources_part{i}"));
        }, "the login's bundles");

    private static string FlipBit(string file, string text)
    {
        byte[] bytes = File.ReadAllBytes(file);
        bytes[bytes.AsSpan().IndexOf(System.Text.Encoding.UTF8.GetBytes(text))] ^= 4;
        File.WriteAllBytes(file, bytes);
        return file;
    }

    private IEnumerable<string> FetchedFiles() => mGame.Server.Asked.Skip(mAskedBefore)
        .Where(path => path.Contains("/Resources/") && !path.EndsWith("version.7z", StringComparison.Ordinal))
        .Select(path => path[(path.LastIndexOf('/') + 1)..]).Order(StringComparer.Ordinal);

    private void CheckVersion2()
    {
        Assert.Equal("2", Prefs.GetText("sd_version"));
        Assert.Equal(2ul, GlobalContext.verMgr.currentResVersion);
        Assert.Equal("part 0 of version 2", ResourceHelper.LoadTxt("Part0/part.txt"));
        Assert.EndsWith("part 3 of version 2", ResourceHelper.LoadTxt("Part3/part.txt"));
        Assert.Equal(2, ConfigHelper.GetParamConfig()!.GetInt("news", 0));
        Assert.Null(GlobalContext.verMgr.GetFileVerInfo("resources_old"));
        mGame.CheckWhole();
    }
}
