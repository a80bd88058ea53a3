using Engine;
using Kestrun.Packer;
using Kestrun.Server;
using Kestrun.Test;
using Kestrun.Tests.Assets;

namespace Kestrun.Tests.Diagnostics;

public sealed class DownloadCaseTests : PackedTest
{
    [Fact]
    public void All_files_come_and_are_counted_and_none_stays()
    {
        WriteContent("resources/Near/near.txt", "hello");
        WriteContent("resources/Far/far.txt", "hello");
        PublishAndStart();
        using var server = new WebServer(Path.Combine(OutputFolder, Publisher.WEB));
        GlobalContext.appMgr.cdnUrl = server.Address;
        server.Faults.Add(new WebFault(WebFaultKind.ErrorCode, "far", 9));
        string[] before = Directory.GetFileSystemEntries(App.PersistentPath);
        var lines = new List<string>();
        Log.Received += line => lines.Add(line.Text);

        var download = new TestDownloadCase();
        download.Enter(["2", "0"]);
        Until(() =>
        {
            download.Update();
            return download.CanQuit();
        }, "the end");
        download.Exit();
        Step();
        int count = CommonHelper.GetVersionFile(CommonHelper.ReadTxtFile(Versions.GetCurVersionFilePath()))!.resources!.Length;
        Assert.Contains($"{count} files, 1 of them damaged or missing", lines);
        Assert.Equal(before, Directory.GetFileSystemEntries(App.PersistentPath));
    }
}
