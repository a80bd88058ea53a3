using System.Security.Cryptography;
using Engine;
using Kestrun.Desktop;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Tests;
using Newtonsoft.Json.Linq;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;

namespace Kestrun.Benchmarks;

/// <summary>
/// Two versions that differ in every script, shader and picture come out in turn while somebody plays, goes back to the login
/// and plays on: dotnet run -c Release --project benchmarks -- updates 60, in minutes. Time passes as quickly as frames are
/// drawn. It tells what the process holds, and shows what breaks when everything is torn down and built anew.
/// </summary>
internal sealed class Updates : IDisposable
{
    private const string VERSION_FILE = "version.txt";
    private const int FIRST = 2, REPORT = 10;
    private const double PATIENCE = 240;
    private const float PLAYED = 4, WAITED = 2;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-updates-").FullName;
    private readonly LongRun mGame;
    private readonly ECDsa mKey = ECDsa.Create();
    private int mVersion = FIRST + 1, mUpdates, mLogins;
    private long mFrames;

    private Updates()
    {
        foreach (int version in (int[])[FIRST, FIRST + 1])
            Pack(version);
        mKey.ImportPkcs8PrivateKey(Convert.FromBase64String(File.ReadAllText(Path.Combine(Output, "update.key"))), out _);
        string package = Path.Combine(Output, Publisher.PACKAGE);
        // What watches over this process's memory has nothing to do with the servers'.
        Environment.SetEnvironmentVariable("LD_PRELOAD", null);
        GlobalContext.isTestUpdate = true;
        mGame = new(Web, new()
        {
            PackagePath = package, DataPath = Path.Combine(mFolder, "data"), Window = true, Width = 640, Height = 360,
        }, Frame, PATIENCE);
        // Drawing takes most of the time.
        Engine.WindowImage.DrawInterval = 3;
    }

    private string Content => Path.Combine(mFolder, "content");
    private string Output => Path.Combine(mFolder, "game");
    private string Web => Path.Combine(Output, Publisher.WEB);

    public static int Run(int minutes)
    {
        using var run = new Updates();
        if (!FirstScene.Open())
            return 1;
        for (int round = 1; run.mGame.Clock.Elapsed.TotalMinutes < minutes; round++)
        {
            run.Live(isLate: round % 3 != 0);
            if (round % REPORT == 0)
                run.Report();
        }
        run.Report();
        return run.mGame.Errors == 0 ? 0 : 1;
    }

    public void Dispose()
    {
        mGame.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    /// <summary>He plays a little, goes back to the login, and plays on with the next version.</summary>
    /// <param name="isLate">It comes out when he has seen the login window already.</param>
    private void Live(bool isLate)
    {
        mGame.Player.Play(PLAYED);
        if (!isLate)
            BringOut();
        KxLuaHelper.Relogin();
        mGame.Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOADING, "the way back");
        mGame.Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the login");
        Wait(WAITED);
        if (isLate)
            BringOut();
        mGame.Until(() =>
        {
            mGame.Player.Answer();
            return Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE;
        }, "his heroes");
        Wait(WAITED);
        mLogins++;
        if (GlobalContext.verMgr.currentResVersion == (ulong)mVersion)
            mUpdates++;
    }

    /// <summary>The next number gets the content of the last one but one, signed anew.</summary>
    private void BringOut()
    {
        mVersion++;
        string platform = ResourceHelper.GetPlatformFolderName(App.Platform), versions = Path.Combine(Web, "Resources");
        string like = Path.Combine(versions, $"{FIRST + mVersion % 2}", platform), folder = Path.Combine(versions, $"{mVersion}", platform);
        if (!Directory.Exists(folder))
        {
            Directory.CreateDirectory(folder);
            foreach (string part in (string[])["Lua", "Resources"])
                Directory.CreateSymbolicLink(Path.Combine(folder, part), Path.Combine(like, part));
            byte[] text = File.ReadAllBytes(Path.Combine(like, VERSION_FILE));
            Files.Replace(Path.Combine(folder, "version.7z"), stream =>
            {
                using var archive = new SevenZipWriter(stream, new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true });
                archive.Write(VERSION_FILE, new MemoryStream(text), DateTime.UnixEpoch);
                archive.Write(UpdateSignature.FILE_NAME,
                    new MemoryStream(UpdateSignature.Create(mKey, (ulong)mVersion, text)), DateTime.UnixEpoch);
            });
        }
        string file = Path.Combine(Web, "versions.json");
        JObject newest = JObject.Parse(File.ReadAllText(file));
        newest["resVersion"] = mVersion;
        Files.Replace(file, newest.ToString());
    }

    private void Pack(int version)
    {
        foreach (string file in Directory.EnumerateFiles(SampleContent.Folder, "*", SearchOption.AllDirectories))
        {
            string copy = Path.Combine(Content, Path.GetRelativePath(SampleContent.Folder, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy, overwrite: true);
            if (Path.GetExtension(file) switch { ".lua" => "\n-- ", ".shader" => "\n// ", ".png" => " ", _ => null } is { } mark)
                File.AppendAllText(copy, $"{mark}{version}");
        }
        string settings = Path.Combine(Content, PublishSettings.FILE_NAME);
        JObject versions = JObject.Parse(File.ReadAllText(settings));
        versions["resVersion"] = version;
        File.WriteAllText(settings, versions.ToString());
        PackResult result = Publisher.Publish(Content, Output, isUpdate: version > FIRST);
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
    }

    private void Report() => Console.WriteLine(
        $"{mGame.Clock.Elapsed:hh\\:mm\\:ss}: {mLogins} logins, {mUpdates} updates, {mFrames / 30 / 3600.0:F2} hours of the game, " +
        $"{Environment.WorkingSet >> 20} MB, {GpuResource.AliveCount} objects on the graphics card, {mGame.Errors} errors");

    private void Wait(float seconds)
    {
        double end = Time.RealNow + seconds;
        mGame.Until(() => Time.RealNow >= end, "time to pass");
    }

    private void Frame()
    {
        mGame.Host.Step();
        mFrames++;
    }
}
