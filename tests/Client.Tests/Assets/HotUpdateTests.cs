using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Whole starts of the client against a local server that has a newer version. The content of the versions 1 and 2 is
/// in <see cref="SampleGame"/>.
/// </summary>
public sealed class HotUpdateTests : WorldTest
{
    // A field initializer, because the engine asks for the game's folders before the constructor runs.
    private readonly SampleGame mGame = new();
    /// <summary>The number of requests that the server had received before the client started.</summary>
    private int mRequestsBeforeStart;

    public HotUpdateTests()
    {
        GlobalContext.isTestUpdate = true;
        // The sample game has no assets for these scenes.
        Scenes.Define("loading", () => { });
        Scenes.Define("login", () => { });
    }

    protected override HostOptions Options => new() { PackagePath = mGame.PackageFolder, DataPath = mGame.DataFolder };

    private string RecordOfDownloads => Path.Combine(mGame.WritableFolder, "Updated/files_updated.txt");
    private string DownloadedVersionFile => Path.Combine(mGame.WritableFolder, "version.txt");

    /// <summary>The number of the last version whose files have all been downloaded, as the client has saved it.</summary>
    private static string CompleteVersion => Prefs.GetText("sd_version");

    /// <summary>
    /// Expects an error after which the client asks the player what to do. The sample game can't show the question, which
    /// causes two more errors.
    /// </summary>
    private void ExpectErrorWithQuestion(string text) => ExpectErrors(text, "UI camera", "The player couldn't be asked");

    [Fact]
    public void An_update_downloads_the_changed_files_and_the_next_start_downloads_nothing()
    {
        mGame.PublishVersion2();

        StartClient();
        // "Resources" is the manifest. Part 4 and part 5 have the same content in both versions.
        Assert.Equal(
            ["Resources", "lua.assets", "resources_config.assets", "resources_new.assets", "resources_part0.assets",
                "resources_part1.assets", "resources_part2.assets", "resources_part3.assets"],
            GetDownloadedFiles());
        AssertVersion2IsInUse();

        Restart();
        Assert.Empty(GetDownloadedFiles());
        AssertVersion2IsInUse();
        Assert.Empty(Directory.GetFiles(Path.Combine(mGame.WritableFolder, "Updated/Resources")));
    }

    [Fact]
    public void The_progress_of_an_update_grows_until_it_is_complete()
    {
        mGame.PublishVersion2();
        var progress = new List<float>();

        StartClient(eachFrame: () =>
        {
            GlobalContext.ProgressInfo info = GlobalContext.progressInfo;
            if (info.type == GlobalContext.ProgressType.DownloadRes)
                progress.Add((float)info.downloadedSize / info.totalSize);
        });

        Assert.Equal(progress.Order(), progress);
        Assert.Equal(1, progress[^1]);
    }

    /// <summary>The client refuses an update without texts only if the game had some before.</summary>
    [Fact]
    public void A_game_whose_package_has_no_texts_can_update()
    {
        // Version 1 becomes the installed package.
        Directory.Delete(Path.Combine(mGame.ContentFolder, "resources/Config/Msg"), recursive: true);
        mGame.Publish(1);
        mGame.PublishVersion2();

        StartClient();
        AssertVersion2IsInUse();

        Restart();
        AssertVersion2IsInUse();
    }

    /// <summary>Only the second update replaces downloads. Windows refuses to replace a file that is open.</summary>
    [Fact]
    public void An_update_can_replace_open_files_on_Windows()
    {
        using var windows = new WindowsMoveRule();
        mGame.PublishVersion2();
        StartClient();
        WriteParts(version: 3);
        mGame.Publish(3);

        // The login window has opened, and the player logs in again.
        GlobalContext.verMgr.OnFirstWindowOpened(hasEnteredScene: false);
        LoginAgainUntilVersion(3);

        Assert.Equal("part 3 of version 3", ResourceHelper.LoadTxt("Part3/part.txt"));
        Assert.True(windows.RefusedMoves > 0, "No file was open, so this test has tried nothing.");
    }

    /// <summary>Windows refuses to replace the version file while another program has it open.</summary>
    [Fact]
    public void An_update_is_used_at_once_but_finished_later_if_another_program_has_the_version_file_open()
    {
        using var windows = new WindowsMoveRule();
        mGame.PublishVersion2();
        StartClient();
        WriteParts(version: 3);
        mGame.Publish(3);

        using (File.OpenRead(DownloadedVersionFile))
            Restart();

        Assert.True(windows.RefusedMoves > 0);
        Assert.Equal("part 3 of version 3", ResourceHelper.LoadTxt("Part3/part.txt"));
        Assert.Equal("2", CompleteVersion);

        Restart();

        Assert.Empty(GetDownloadedFiles());
        Assert.Equal("3", CompleteVersion);
    }

    [Theory]
    [InlineData("version.txt")]
    [InlineData("package.txt")]
    public void An_update_is_kept_if_another_program_has_one_of_its_files_open_during_a_start(string file)
    {
        mGame.PublishVersion2();
        StartClient();

        // These starts don't ask the server for updates.
        GlobalContext.isTestUpdate = false;
        using (new LockedFile(Path.Combine(mGame.WritableFolder, file), staysLocked: true))
            Restart();
        // The client couldn't read which update is installed, so it uses the package.
        Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));

        Restart();
        // In version 2, a long filling is before this text.
        Assert.EndsWith("part 3 of version 2", ResourceHelper.LoadTxt("Part3/part.txt"));
    }

    [Fact]
    public void A_version_file_of_another_package_that_can_not_be_deleted_does_not_stop_the_start()
    {
        mGame.PublishVersion2();
        StartClient();
        // Install another package with the number 1. The update that the client has just downloaded belongs to the old
        // one.
        WriteParts(version: 1);
        mGame.Publish(1);
        // Replace the version file of the update by a folder, because File.Delete fails for a folder.
        File.Delete(DownloadedVersionFile);
        Directory.CreateDirectory(DownloadedVersionFile);

        // This start doesn't ask the server for updates.
        GlobalContext.isTestUpdate = false;
        Restart();

        Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));
    }

    [Theory]
    [InlineData(WebFaultKind.Disconnect, "part3", 2)]
    [InlineData(WebFaultKind.Disconnect, "version.7z", 1)]
    [InlineData(WebFaultKind.NoAnswer, "version.7z", 1)]
    [InlineData(WebFaultKind.Corrupt, "part3", 2)]
    [InlineData(WebFaultKind.ErrorCode, "part", 3)]
    [InlineData(WebFaultKind.WrongPage, "part", 3)]
    public void A_file_is_requested_again_after_a_faulty_response(WebFaultKind fault, string path, int times)
    {
        mGame.PublishVersion2();
        mGame.Server.Faults.Add(new WebFault(fault, path, times));

        StartClient();

        AssertVersion2IsInUse();
    }

    [Fact]
    public void A_file_that_one_version_removes_and_a_later_one_adds_again_is_downloaded_again()
    {
        string late = Path.Combine(mGame.WritableFolder, "Resources/resources_late.assets");
        mGame.WriteContent("resources/Late/late.txt", "late");
        mGame.Publish(2);
        StartClient();
        Assert.True(File.Exists(late));

        Directory.Delete(Path.Combine(mGame.ContentFolder, "resources/Late"), recursive: true);
        mGame.Publish(3);
        Restart();
        Assert.False(File.Exists(late));

        mGame.WriteContent("resources/Late/late.txt", "late");
        mGame.Publish(4);
        Restart();
        Assert.Contains("resources_late.assets", GetDownloadedFiles());
        Assert.True(File.Exists(late));
    }

    [Fact]
    public void Without_the_record_of_downloads_the_changed_files_are_downloaded_again()
    {
        mGame.PublishVersion2();
        StartClient();

        File.Delete(RecordOfDownloads);
        Restart();

        // Part 1 is older in the package. Part 4 has the same content there.
        Assert.Contains("resources_part1.assets", GetDownloadedFiles());
        Assert.DoesNotContain("resources_part4.assets", GetDownloadedFiles());
        AssertVersion2IsInUse();
    }

    [Fact]
    public void An_update_with_the_signature_of_another_publisher_is_refused()
    {
        ExpectErrorWithQuestion("signature");
        mGame.PublishVersion2();
        GlobalContext.Init(ContextType.Start);
        KeyValueConfig platform = GlobalContext.logManager.GetPlatFormCfg();
        using var otherKey = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        platform.SetValue(CipherKeys.UPDATE, Convert.ToBase64String(otherKey.ExportSubjectPublicKeyInfo()));

        GlobalContext.chainNodeMgr.Run();
        Until(() => GlobalContext.progressInfo.error is not null);

        Assert.Contains("signature", Errors[0]);
        Assert.Empty(GetDownloadedFiles());
        Assert.Null(GlobalContext.verMgr.GetFileVerInfo("resources_new"));
    }

    [Theory]
    [InlineData(1, false)]
    [InlineData(2, true)]
    public void Old_content_with_a_new_number_is_only_accepted_if_the_publisher_has_signed_that_number(
        ulong signedVersion, bool isAccepted)
    {
        ExpectErrorWithQuestion("signature");
        mGame.PublishVersion1AsVersion2(signedVersion);
        GlobalContext.Init(ContextType.Start);
        // The update is unpacked in the folder of this record, so the record must be the only file there at the end.
        File.WriteAllText(RecordOfDownloads, "");

        GlobalContext.chainNodeMgr.Run();
        Until(() => GlobalContext.progressInfo.error is not null || CompleteVersion == "2");

        Assert.Equal(isAccepted, GlobalContext.progressInfo.error is null);
        Assert.Equal(isAccepted, Errors.Count == 0);
        // The archive contains files that don't belong into it.
        string onlyFile = Assert.Single(CommonHelper.GetAllFileFullPaths(GlobalContext.appMgr.updatePath));
        Assert.Equal("files_updated.txt", Path.GetFileName(onlyFile));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_download_that_was_deleted_or_damaged_on_the_disk_is_downloaded_again(bool isDeleted)
    {
        ExpectErrors("can't be opened");
        mGame.PublishVersion2();
        StartClient();
        string config = Path.Combine(mGame.WritableFolder, "Resources/resources_config.assets");
        if (isDeleted)
            File.Delete(config);
        else
            File.WriteAllText(config, "no bundle");

        Restart();

        Assert.Equal(["resources_config.assets"], GetDownloadedFiles());
        AssertVersion2IsInUse();
        // The client notices a deleted file without trying to open it.
        Assert.Equal(isDeleted ? 0 : 1, Errors.Count);
    }

    [Fact]
    public void A_newer_version_replaces_an_update_that_is_not_complete_yet()
    {
        // With a grade, the file is only downloaded while the player plays.
        mGame.WriteContent("tables/initial_package.json", """{ "resources_late.assets": { "grade": 1 } }""");
        mGame.WriteContent("resources/Late/late.txt", "late 2");
        mGame.Publish(2);
        StartClient();
        // This file is still missing, so version 1 is the last complete one.
        Assert.Equal(1, GlobalContext.verMgr.GetMissingABsCount());
        Assert.Equal("1", CompleteVersion);

        // Start to download the missing file of version 2. Before it is complete, the client finds version 3.
        mGame.WriteContent("resources/Late/late.txt", "late 3");
        mGame.Publish(3);
        GlobalContext.downloadMgr.DownloadAllMissingABs();
        GlobalContext.verMgr.SetServerVersion(app: 1, res: 3);
        Routine update = KxCoroutine.Execute(GlobalContext.verMgr.LoadUpdateVersionFile(serverResVer: 3))!;
        Until(() => update.IsDone);
        // From now on, the missing file is that of version 3.
        GlobalContext.downloadMgr.DownloadAllMissingABs();
        Until(() => CompleteVersion == "3");

        string file = Path.Combine(mGame.WritableFolder, "Resources/resources_late.assets");
        Assert.Equal(mGame.ReadChecksums(3)["Resources/resources_late.assets"], CommonHelper.GetFileMD5(file));
    }

    [Fact]
    public void An_update_back_to_the_content_of_the_package_downloads_nothing()
    {
        mGame.PublishVersion2();
        StartClient();
        AssertVersion2IsInUse();
        mGame.WriteVersion1Content();
        // Version 2 has added this folder.
        Directory.Delete(Path.Combine(mGame.ContentFolder, "resources/New"), recursive: true);
        mGame.Publish(3);

        mRequestsBeforeStart = mGame.Server.RequestedPaths.Count;
        LoginAgainUntilVersion(3);
        AssertPackageIsInUse();

        // After a restart that doesn't ask the server, the package is still in use.
        GlobalContext.isTestUpdate = false;
        Restart();
        AssertPackageIsInUse();
        Assert.Empty(Directory.GetFiles(Path.Combine(mGame.WritableFolder, "Resources")));

        void AssertPackageIsInUse()
        {
            Assert.Empty(GetDownloadedFiles());
            Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));
            // Only version 2 has the parameter "news".
            Assert.Equal(0, ConfigHelper.GetParamConfig()!.GetInt("news", 0));
        }
    }

    [Fact]
    public void A_newer_package_replaces_older_downloads()
    {
        mGame.PublishVersion2();
        StartClient();
        // Install a package of version 3. In comparison with version 2, only part 1 is changed.
        mGame.WriteContent("resources/Part1/part.txt", "part 1 of version 3");
        string settings = File.ReadAllText(Path.Combine(mGame.ContentFolder, "publish.json"));
        mGame.WriteContent("publish.json", settings.Replace("\"resVersion\": 2", "\"resVersion\": 3"));
        Assert.Empty(Publisher.Publish(mGame.ContentFolder, mGame.OutputFolder).Problems);

        // These starts don't ask the server. The second one finds what the first one has changed.
        GlobalContext.isTestUpdate = false;
        for (int i = 0; i < 2; i++)
        {
            Restart();
            Assert.Equal("part 1 of version 3", ResourceHelper.LoadTxt("Part1/part.txt"));
            // In version 2, a long filling is before this text.
            Assert.EndsWith("part 3 of version 2", ResourceHelper.LoadTxt("Part3/part.txt"));
        }
    }

    /// <summary>
    /// This happens if a developer deletes the build's output. The next package then has new keys but the same number.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Another_package_replaces_the_downloads_of_the_last_one_even_if_its_number_is_not_higher(bool hasNewKeys)
    {
        mGame.PublishVersion2();
        StartClient();
        AssertVersion2IsInUse();
        WriteParts(version: 1);
        if (hasNewKeys)
            Directory.Delete(mGame.OutputFolder, recursive: true);
        mGame.Publish(1);

        // The second start finds what the first one has changed.
        for (int i = 0; i < 2; i++)
        {
            Restart();
            Assert.Equal("part 0 of version 1", ResourceHelper.LoadTxt("Part0/part.txt"));
            Assert.Equal("part 3 of version 1", ResourceHelper.LoadTxt("Part3/part.txt"));
            Assert.Empty(GetDownloadedFiles());
        }
    }

    [Theory]
    [InlineData("static/md5")]
    [InlineData("version.7z")]
    [InlineData("resources_config.assets")]
    [InlineData("lua.assets")]
    [InlineData("part3.assets")]
    public void A_new_login_during_an_update_finishes_the_update(string pathOfHeldResponse)
    {
        mGame.PublishVersion2();
        var hold = new WebFault(WebFaultKind.Hold, pathOfHeldResponse, Times: 1) { HoldPosition = 1 };
        mGame.Server.Faults.Add(hold);
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        Until(() => hold.Held.IsCompleted, "the response that stops after its first byte");

        GlobalContext.appMgr.Relogin(bReset: false);

        WaitForLoginBundles();
        AssertVersion2IsInUse();
    }

    [Fact]
    public void A_download_with_one_wrong_bit_is_downloaded_again_at_the_next_login()
    {
        ExpectErrorWithQuestion("damaged");
        mGame.PublishVersion2();
        StartClient();
        string file = Path.Combine(mGame.WritableFolder, "Resources/resources_part3.assets");
        FlipBit(file, "part 3");

        Restart();
        Assert.Equal("", ResourceHelper.LoadTxt("Part3/part.txt"));
        // Nobody answers the question about the damage, so the client logs in again by itself.
        Until(() => Scenes.ActiveName == "loading" && !GlobalContext.chainNodeMgr.activeNodes.Any(), "the new login");
        // In the game, the script of the loading scene starts the steps of the login. This test has no such script.
        GlobalContext.chainNodeMgr.Run();
        Until(() => GetDownloadedFiles().Any(), "the download");
        WaitForLoginBundles();
        Until(() => ResourceHelper.LoadTxt("Part3/part.txt") != "", "the text");

        Assert.Equal(["resources_part3.assets"], GetDownloadedFiles());
        AssertVersion2IsInUse();
        Assert.Contains(Errors, error => error.Contains(file));
    }

    [Theory]
    [InlineData("deleted")]
    [InlineData("empty")]
    [InlineData("changed")]
    public void Without_a_valid_version_file_of_the_update_the_package_is_used_until_the_next_update(string damage)
    {
        mGame.PublishVersion2();
        StartClient();
        if (damage == "deleted")
            File.Delete(DownloadedVersionFile);
        else if (damage == "empty")
            File.WriteAllText(DownloadedVersionFile, "");
        else
            FlipBit(DownloadedVersionFile, "resources_config_stream");

        // This start doesn't ask the server.
        GlobalContext.isTestUpdate = false;
        Restart();
        Assert.Equal("part 0 of version 1", ResourceHelper.LoadTxt("Part0/part.txt"));

        // This one does, and finds the downloads again.
        GlobalContext.isTestUpdate = true;
        Restart();
        Assert.Empty(GetDownloadedFiles());
        AssertVersion2IsInUse();
    }

    [Fact]
    public void An_error_names_a_damaged_file_of_the_package_and_asks_for_a_new_installation()
    {
        ExpectErrorWithQuestion("damaged");
        string file = Path.Combine(mGame.PackageFolder, "Windows/Resources/resources_part4.assets");
        FlipBit(file, "part 4");

        StartClient();
        Assert.Equal("", ResourceHelper.LoadTxt("Part4/part.txt"));

        Until(() => Errors.Exists(error => error.Contains(file) && error.Contains("install the game again")), "the error");
    }

    public override void Dispose()
    {
        base.Dispose();
        mGame.Dispose();
    }

    /// <summary>Gives the parts that differ between version 1 and version 2 a new content.</summary>
    private void WriteParts(int version)
    {
        for (int i = 0; i < SampleGame.CHANGED_PART_COUNT; i++)
            mGame.WriteContent($"resources/Part{i}/part.txt", $"part {i} of version {version}");
    }

    private void Restart()
    {
        if (GlobalContext.currContextType != ContextType.None)
            GlobalContext.Clean();
        Step();
        StartClient();
    }

    /// <summary>Starts the client and waits until the bundles for the login are open.</summary>
    private void StartClient(Action? eachFrame = null)
    {
        mRequestsBeforeStart = mGame.Server.RequestedPaths.Count;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        WaitForLoginBundles(eachFrame);
    }

    private void WaitForLoginBundles(Action? eachFrame = null)
    {
        IEnumerable<int> parts = Enumerable.Range(0, SampleGame.PART_COUNT);
        Until(() =>
        {
            eachFrame?.Invoke();
            return parts.All(i => GlobalContext.resMgr.IsAbLoaded($"resources_part{i}"));
        }, "the login's bundles");
    }

    private void LoginAgainUntilVersion(int version)
    {
        GlobalContext.appMgr.Relogin(bReset: false);
        Until(() => CompleteVersion == $"{version}" && !GlobalContext.chainNodeMgr.activeNodes.Any(), "the update");
    }

    /// <summary>Changes one bit of a file, at the place where it contains the text.</summary>
    private static void FlipBit(string file, string text)
    {
        byte[] bytes = File.ReadAllBytes(file);
        int index = bytes.AsSpan().IndexOf(Encoding.UTF8.GetBytes(text));
        bytes[index] ^= 4;
        File.WriteAllBytes(file, bytes);
    }

    /// <summary>Returns the names of the bundles that the client has downloaded since its start, sorted.</summary>
    private IEnumerable<string> GetDownloadedFiles()
    {
        IEnumerable<string> requests = mGame.Server.RequestedPaths.Skip(mRequestsBeforeStart);
        return requests
            .Where(path => path.Contains("/Resources/") && !path.EndsWith("version.7z", StringComparison.Ordinal))
            .Select(path => Path.GetFileName(path))
            .Order(StringComparer.Ordinal);
    }

    private void AssertVersion2IsInUse()
    {
        Assert.Equal("2", CompleteVersion);
        Assert.Equal(2ul, GlobalContext.verMgr.currentResVersion);
        Assert.Equal("part 0 of version 2", ResourceHelper.LoadTxt("Part0/part.txt"));
        Assert.EndsWith("part 3 of version 2", ResourceHelper.LoadTxt("Part3/part.txt"));
        Assert.Equal(2, ConfigHelper.GetParamConfig()!.GetInt("news", 0));
        Assert.Null(GlobalContext.verMgr.GetFileVerInfo("resources_old"));
        mGame.AssertFilesAreWhole();
    }
}
