/*
 * Runs a whole download against a local web server that serves freshly published content, with one
 * file made to fail. The test drives the case by hand: it calls Enter once, then Update until
 * CanQuit returns true, then Exit. The log gives the counted result, and two listings of the
 * persistent folder show whether anything was left behind.
 */
using Engine;
using Kestrun.Packer;
using Kestrun.Server;
using Kestrun.Test;
using Kestrun.Tests.Assets;

namespace Kestrun.Tests.Diagnostics;

public sealed class DownloadCaseTests : PackedTest
{
    [Fact]
    public void The_case_downloads_and_counts_all_files_and_deletes_them_afterwards()
    {
        WriteContent("resources/Near/near.txt", "hello");
        WriteContent("resources/Far/far.txt", "hello");
        PublishAndStart();
        using var server = new WebServer(Path.Combine(OutputFolder, Publisher.WEB));
        GlobalContext.appMgr.cdnUrl = server.Address;
        // One file fails more often than the client tries again.
        server.Faults.Add(new WebFault(WebFaultKind.ErrorCode, "far", Times: 9));
        string[] filesBefore = Directory.GetFileSystemEntries(App.PersistentPath);
        var logLines = new List<string>();
        Log.Received += line => logLines.Add(line.Text);

        var download = new TestDownloadCase();
        // Two downloads at the same time, without a limit of the speed.
        download.Enter(["2", "0"]);
        Until(() =>
        {
            download.Update();
            return download.CanQuit();
        }, "the end of the download");
        download.Exit();
        Step();

        VersionFile version = CommonHelper.GetVersionFile(CommonHelper.ReadTxtFile(Versions.GetCurVersionFilePath()))!;
        // The total is read from the current version file, so the test doesn't assume how many
        // files publishing produces.
        Assert.Contains($"{version.resources!.Length} files, 1 of them damaged or missing", logLines);
        Assert.Equal(filesBefore, Directory.GetFileSystemEntries(App.PersistentPath));
    }
}
