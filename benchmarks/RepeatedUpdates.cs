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
/// A simulated player plays, goes back to the login, gets a new version of the game and plays on, again and again:
/// dotnet run -c Release --project benchmarks -- updates 60. The number is the duration in minutes. Two versions alternate, which
/// differ in every script, shader and image, so each update loads everything again. It prints the memory and other
/// resources in use, which must not grow.
/// </summary>
internal sealed class RepeatedUpdates : IDisposable
{
    private const string VERSION_FILE = "version.txt";
    /// <summary>The number of the first version. The second one has the next number.</summary>
    private const int FIRST_VERSION = 2;
    private const int ROUNDS_PER_REPORT = 10;
    /// <summary>Seconds after which waiting for something fails.</summary>
    private const double TIMEOUT = 240;
    /// <summary>Seconds that the player plays in each round, and waits at the login and before entering the game.</summary>
    private const float PLAY_TIME = 4, WAITING_TIME = 2;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-updates-").FullName;
    private readonly OnlineRun mGame;
    private readonly ECDsa mKey = ECDsa.Create();
    /// <summary>The number of the newest published version.</summary>
    private int mVersion = FIRST_VERSION + 1;
    private int mUpdates, mLogins;
    private long mFrames;

    private RepeatedUpdates()
    {
        Pack(FIRST_VERSION);
        Pack(FIRST_VERSION + 1);
        mKey.ImportPkcs8PrivateKey(Convert.FromBase64String(File.ReadAllText(Path.Combine(Output, "update.key"))), out _);
        string package = Path.Combine(Output, Publisher.PACKAGE);
        // If a tool that examines this process's memory was loaded in this way, don't load it into the servers, too.
        Environment.SetEnvironmentVariable("LD_PRELOAD", null);
        GlobalContext.isTestUpdate = true;
        mGame = new(Web, new()
        {
            PackagePath = package, DataPath = Path.Combine(mFolder, "data"), Window = true, Width = 640, Height = 360,
        }, RunFrame, TIMEOUT);
        // Draw only every third frame, because drawing takes most of the time.
        Engine.WindowImage.DrawInterval = 3;
    }

    private string Content => Path.Combine(mFolder, "content");
    private string Output => Path.Combine(mFolder, "game");
    private string Web => Path.Combine(Output, Publisher.WEB);

    public static int Run(int minutes)
    {
        using var run = new RepeatedUpdates();
        if (!FirstScene.Open())
            return 1;
        for (int round = 1; run.mGame.Clock.Elapsed.TotalMinutes < minutes; round++)
        {
            run.PlayAndUpdate(isPublishedAtLogin: round % 3 != 0);
            if (round % ROUNDS_PER_REPORT == 0)
                run.PrintReport();
        }
        run.PrintReport();
        return run.mGame.Errors == 0 ? 0 : 1;
    }

    public void Dispose()
    {
        mGame.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    /// <summary>Lets the player play, go back to the login, and log in again with the next version.</summary>
    /// <param name="isPublishedAtLogin">
    /// True if the version is published when the player already sees the login window, false if it is published before.
    /// </param>
    private void PlayAndUpdate(bool isPublishedAtLogin)
    {
        mGame.Player.Play(PLAY_TIME);
        if (!isPublishedAtLogin)
            PublishNextVersion();
        KxLuaHelper.Relogin();
        mGame.Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOADING, "the loading scene");
        mGame.Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the login");
        Wait(WAITING_TIME);
        if (isPublishedAtLogin)
            PublishNextVersion();
        mGame.Until(() =>
        {
            mGame.Player.AnswerWindow();
            return Scenes.ActiveName == GlobalConstant.SCENE_LEVEL_CREATE;
        }, "the list of heroes");
        Wait(WAITING_TIME);
        mLogins++;
        if (GlobalContext.verMgr.currentResVersion == (ulong)mVersion)
            mUpdates++;
    }

    /// <summary>
    /// Publishes the next version number. Its content is that of the first version or of the second one, in turn, with a
    /// new signature.
    /// </summary>
    private void PublishNextVersion()
    {
        mVersion++;
        string versions = Path.Combine(Web, "Resources");
        string platform = ResourceHelper.GetPlatformFolderName(App.Platform);
        string original = Path.Combine(versions, $"{FIRST_VERSION + mVersion % 2}", platform);
        string folder = Path.Combine(versions, $"{mVersion}", platform);
        if (!Directory.Exists(folder))
        {
            Directory.CreateDirectory(folder);
            foreach (string part in (string[])["Lua", "Resources"])
                Directory.CreateSymbolicLink(Path.Combine(folder, part), Path.Combine(original, part));
            WriteSignedArchive(Path.Combine(folder, "version.7z"), File.ReadAllBytes(Path.Combine(original, VERSION_FILE)));
        }
        string newestFile = Path.Combine(Web, "versions.json");
        JObject newest = JObject.Parse(File.ReadAllText(newestFile));
        newest["resVersion"] = mVersion;
        Files.Replace(newestFile, newest.ToString());
    }

    private void WriteSignedArchive(string file, byte[] versionFile) => Files.Replace(file, stream =>
    {
        using var archive = new SevenZipWriter(stream, new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true });
        archive.Write(VERSION_FILE, new MemoryStream(versionFile), DateTime.UnixEpoch);
        byte[] signature = UpdateSignature.Create(mKey, (ulong)mVersion, versionFile);
        archive.Write(UpdateSignature.FILE_NAME, new MemoryStream(signature), DateTime.UnixEpoch);
    });

    /// <summary>
    /// Packs the sample game as a version. Each script, shader and image gets the version's number at its end, so that it
    /// differs from that of the other version.
    /// </summary>
    private void Pack(int version)
    {
        foreach (string file in Directory.EnumerateFiles(SampleContent.Folder, "*", SearchOption.AllDirectories))
        {
            string copy = Path.Combine(Content, Path.GetRelativePath(SampleContent.Folder, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy, overwrite: true);
            string? commentStart = Path.GetExtension(file) switch
            {
                ".lua" => "\n-- ",
                ".shader" => "\n// ",
                ".png" => " ",
                _ => null,
            };
            if (commentStart is not null)
                File.AppendAllText(copy, $"{commentStart}{version}");
        }
        string settingsFile = Path.Combine(Content, PublishSettings.FILE_NAME);
        JObject settings = JObject.Parse(File.ReadAllText(settingsFile));
        settings["resVersion"] = version;
        File.WriteAllText(settingsFile, settings.ToString());
        PackResult result = Publisher.Publish(Content, Output, isUpdate: version > FIRST_VERSION);
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
    }

    private void PrintReport()
    {
        const double FRAMES_PER_HOUR = 30 * 3600;
        Console.WriteLine(
            $"{mGame.Clock.Elapsed:hh\\:mm\\:ss}: {mLogins} logins, {mUpdates} updates, {mFrames / FRAMES_PER_HOUR:F2} hours of play, " +
            $"{Environment.WorkingSet >> 20} MB, {GpuResource.AliveCount} objects on the graphics card, {mGame.Errors} errors");
    }

    private void Wait(float seconds)
    {
        double end = Time.RealNow + seconds;
        mGame.Until(() => Time.RealNow >= end, "time to pass");
    }

    private void RunFrame()
    {
        mGame.Host.Step();
        mFrames++;
    }
}
