/*
 * Measures how long the game's own updater takes to fetch a set of files over HTTP, against curl
 * and md5sum doing the same. The setup writes random files, describes them once for the client and
 * once for the two tools, and starts this same assembly as a web server in a child process. Each
 * benchmark has its own iteration setup, and the shared cleanup deletes the downloads, so an
 * iteration has to fetch everything again.
 */
using System.Diagnostics;
using System.Security.Cryptography;
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Engines;
using Engine;
using Kestrun.Game;
using Kestrun.Server;
using Newtonsoft.Json;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Benchmarks;

/// <summary>
/// An update with many small and some large files from a server on this machine. The client downloads, checks and
/// records the files. The comparison is curl with parallel transfers, followed by md5sum. Frames follow one another
/// without a pause.
/// </summary>
[SimpleJob(RunStrategy.Monitoring, launchCount: 1, warmupCount: 2, iterationCount: 8)]
public class DownloadBenchmarks
{
    private const string CONTENT = "Resources/1/Windows/Resources";

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-download").FullName;
    private Process mServer = null!;
    private string mAddress = "";
    private Host mHost = null!;
    /// <summary>
    /// Filled by WriteFiles. The client's version file, curl's transfers and the checksums are all
    /// derived from it, so both benchmarks fetch the same files.
    /// </summary>
    private readonly List<FileInfoStruct> mFiles = [];

    /// <summary>The number of files with 20 KB.</summary>
    [Params(500)]
    public int SmallFiles { get; set; }

    /// <summary>The number of files with 10 MB.</summary>
    [Params(0, 20)]
    public int LargeFiles { get; set; }

    private string Web => Path.Combine(mFolder, "web");
    private string Data => Path.Combine(mFolder, "data");
    private string Package => Path.Combine(mFolder, "package");

    [GlobalSetup]
    public void WriteContent()
    {
        Directory.CreateDirectory(Path.Combine(Web, CONTENT));
        WriteFiles("small", SmallFiles, size: 20_000);
        WriteFiles("large", LargeFiles, size: 10_000_000);
        Directory.CreateDirectory(Path.Combine(Package, "Windows"));
        File.WriteAllText(Path.Combine(Package, "Windows/publish.txt"), """{ "resVersion": 1 }""");
        File.WriteAllText(Path.Combine(Package, "Windows/record.txt"), "");
        string version = JsonConvert.SerializeObject(new VersionFile { resources = [.. mFiles] });
        File.WriteAllText(Path.Combine(Package, "Windows/version.txt"), version);
        // The transfers below contain the server's address, so the server must start before they
        // are written. The address is joined to CONTENT without a separator, so it has to end with
        // a slash.
        StartServer();

        string transfers = string.Concat(mFiles.Select(file =>
            $"url = \"{mAddress}{CONTENT}/{file.name}\"\noutput = \"{Data}/{file.name}\"\n"));
        File.WriteAllText(Path.Combine(mFolder, "transfers"), transfers);
        string sums = string.Concat(mFiles.Select(file => $"{file.md5.ToLowerInvariant()}  {Data}/{file.name}\n"));
        File.WriteAllText(Path.Combine(mFolder, "sums"), sums);
    }

    [GlobalCleanup]
    public void Dispose()
    {
        mServer.Kill();
        mServer.WaitForExit();
        Directory.Delete(mFolder, recursive: true);
    }

    [IterationSetup(Target = nameof(Client))]
    public void StartClient()
    {
        mHost = new Host(new() { PackagePath = Package, DataPath = Data });
        GlobalContext.isMobilePlatform = false;
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.verMgr.LoadPublishPack();
        GlobalContext.verMgr.LoadCurVersionFile();
        GlobalContext.verMgr.InitMissResourceFiles();
        GlobalContext.appMgr.cdnUrl = mAddress;
    }

    /// <summary>
    /// By default curl doesn't create missing folders for its output files, and the cleanup deletes
    /// this one after each iteration.
    /// </summary>
    [IterationSetup(Target = nameof(CurlAndMd5sum))]
    public void CreateDataFolder() => Directory.CreateDirectory(Data);

    [IterationCleanup]
    public void DeleteDownloads()
    {
        // The host is null after an iteration of CurlAndMd5sum, which makes none. Resetting it
        // below keeps a later cleanup from disposing the same host twice.
        mHost?.Dispose();
        mHost = null!;
        Directory.Delete(Data, recursive: true);
    }

    [Benchmark]
    public void Client()
    {
        HttpDownloadMgr downloads = GlobalContext.downloadMgr;
        VersionMgr versions = GlobalContext.verMgr;
        KxCoroutine.Execute(downloads.DownloadFiles(1, versions.GetAfterUpdateList(), true, false));
        // The measured time ends when the version manager counts no more missing files, whether or
        // not the coroutine has finished.
        while (versions.GetMissingABsCount() > 0)
        {
            mHost.Step();
            Thread.Yield();
        }
    }

    [Benchmark(Baseline = true)]
    public void CurlAndMd5sum()
    {
        // With --fail an HTTP error gives a failing exit code, and && skips md5sum then, so the
        // one check below covers both tools.
        string commands = $"curl --silent --fail --parallel --config {mFolder}/transfers 2>/dev/null && " +
            $"md5sum --quiet --check {mFolder}/sums";
        using Process shell = Process.Start("sh", ["-c", commands]);
        shell.WaitForExit();
        if (shell.ExitCode != 0)
            throw new InvalidOperationException("curl or md5sum failed");
    }

    /// <summary>Starts the server in a process of its own, so that the conditions are the same for both clients.</summary>
    private void StartServer()
    {
        var start = new ProcessStartInfo("dotnet", [typeof(DownloadBenchmarks).Assembly.Location, "web", Web])
        {
            RedirectStandardOutput = true,
        };
        mServer = Process.Start(start)!;
        // Blocks until RunServer in the child process prints its address, which happens only after
        // it has created the server.
        mAddress = mServer.StandardOutput.ReadLine()!;
    }

    /// <summary>Runs the web server until this process is killed.</summary>
    public static int RunServer(string folder)
    {
        using var server = new WebServer(folder);
        Console.WriteLine(server.Address);
        Thread.Sleep(Timeout.Infinite);
        return 0;
    }

    private void WriteFiles(string kind, int count, int size)
    {
        // The size is the seed, so each run writes the same bytes. The generator continues from
        // file to file, so their contents differ. 500 small files make 10 MB, and 20 large ones
        // add 200 MB.
        var random = new Random(size);
        byte[] bytes = new byte[size];
        for (int i = 0; i < count; i++)
        {
            random.NextBytes(bytes);
            string name = $"{kind}{i}.assets";
            File.WriteAllBytes(Path.Combine(Web, CONTENT, name), bytes);
            mFiles.Add(new() { name = name, size = size, md5 = Convert.ToHexString(MD5.HashData(bytes)) });
        }
    }
}
