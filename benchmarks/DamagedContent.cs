using System.Diagnostics;
using System.Text;
using Engine;
using Kestrun.Packer;
using Lua;
using Stream;

namespace Kestrun.Benchmarks;

/// <summary>
/// Changes single bits in the game's files, and reads them with the game's own readers:
/// dotnet run -c Release --project benchmarks -- damage 2000. The number is that of the files for each kind. No file may crash
/// the reader, take too long or fill the memory, and each error message must name its file.
/// </summary>
internal sealed class DamagedContent : IDisposable
{
    private const int MAX_MEGABYTES = 600;
    private const double MAX_SECONDS = 5;
    /// <summary>Milliseconds after which the process for one kind of files is stopped.</summary>
    private const int PROCESS_TIMEOUT = 900_000;
    private const string TABLES = "Config/stream/", SCHEMAS = "Proto/", BUNDLES = "bundles", SCRIPT = ".lua", TEXT = ".txt",
        CONFIG = "Config/";
    private const string DAMAGED = "damaged";

    private readonly Host mHost = new(new() { PackagePath = Tests.Stage.Package });
    private readonly List<(string Name, byte[] Bytes, (string, byte[])[] SettingsFile)> mFiles = [];
    private readonly List<string> mErrors = [];
    private readonly string mKind;

    private DamagedContent(string kind)
    {
        mKind = kind;
        GameLayers.Define();
        ResourceHelper.Loader = (path, type, _) => Assets.Find(path, type);
        foreach (string path in Directory.GetFiles(Path.Combine(Tests.SamplePackage.Folder, "bundles"), "*.assets"))
        {
            // All bundles stay open, because files refer to assets in other bundles.
            Bundle bundle = Bundle.Open(path)!;
            if (kind == BUNDLES)
                mFiles.Add((Path.GetFileName(path), File.ReadAllBytes(path), []));
            else
                AddFiles(bundle);
        }
        Log.Received += OnLogLine;
    }

    /// <summary>Tests all kinds of files, each in a process of its own, because a damaged file may crash it.</summary>
    public static int Run(int count)
    {
        int failedKinds = 0;
        foreach (string kind in FindKinds())
        {
            using Process reader = Process.Start("dotnet", [typeof(DamagedContent).Assembly.Location, DAMAGED, kind, $"{count}"]);
            if (!reader.WaitForExit(PROCESS_TIMEOUT))
                reader.Kill();
            reader.WaitForExit();
            if (reader.ExitCode == 0)
                continue;
            failedKinds++;
            Console.WriteLine($"{kind}: FAILED with exit code {reader.ExitCode}");
        }
        return failedKinds;
    }

    /// <summary>Tests one kind of files in this process.</summary>
    public static int Read(string kind, int count)
    {
        TextWriter console = Console.Out;
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        using var run = new DamagedContent(kind);
        int filesWithError = 0, failed = 0;
        double maxSeconds = 0;
        long maxMegabytes = 0;
        for (int seed = 0; seed < count; seed++)
        {
            long start = Stopwatch.GetTimestamp();
            ResetPeakMemory();
            (string file, string? fault) = run.ReadDamagedFile(new Random(seed));
            double seconds = Stopwatch.GetElapsedTime(start).TotalSeconds;
            long megabytes = GetPeakMegabytes();

            maxSeconds = Math.Max(maxSeconds, seconds);
            maxMegabytes = Math.Max(maxMegabytes, megabytes);
            if (run.mErrors.Count > 0)
                filesWithError++;
            if (fault is null && seconds > MAX_SECONDS)
                fault = $"took {seconds:F0} s";
            if (fault is null && megabytes > MAX_MEGABYTES)
                fault = $"took {megabytes} MB";
            if (fault is null)
                continue;
            failed++;
            console.WriteLine($"  {file}, seed {seed}: {fault}");
        }
        console.WriteLine($"{kind}: {count} files, {filesWithError} with an error message, {failed} failed, " +
            $"at most {maxSeconds:F2} s and {maxMegabytes} MB");
        return failed == 0 ? 0 : 1;
    }

    public void Dispose() => mHost.Dispose();

    private static IEnumerable<string> FindKinds()
    {
        using var host = new Host(new() { PackagePath = Tests.Stage.Package });
        string[] files = Directory.GetFiles(Path.Combine(Tests.SamplePackage.Folder, "bundles"), "*.assets");
        return [BUNDLES, .. files.Select(Bundle.Open).SelectMany(bundle => bundle!.AssetNames).Select(GetKind).Distinct().Order()];
    }

    /// <summary>
    /// Returns the kind of an asset, which decides how it is read: its folder for tables and schemas, and otherwise its
    /// extension.
    /// </summary>
    private static string GetKind(string name)
    {
        if (name.Contains(TABLES))
            return TABLES;
        return name.Contains(SCHEMAS) ? SCHEMAS : Path.GetExtension(name);
    }

    /// <summary>Makes the system measure this process's highest use of memory anew.</summary>
    private static void ResetPeakMemory() => File.WriteAllText("/proc/self/clear_refs", "5");

    private static long GetPeakMegabytes()
    {
        // The line has the form "VmHWM:    123456 kB".
        string line = File.ReadLines("/proc/self/status").First(line => line.StartsWith("VmHWM", StringComparison.Ordinal));
        return long.Parse(line.Split(' ', StringSplitOptions.RemoveEmptyEntries)[^2]) >> 10;
    }

    private void AddFiles(Bundle bundle)
    {
        foreach (string name in bundle.AssetNames.Where(name => GetKind(name) == mKind))
        {
            string settingsName = Path.ChangeExtension(name, null) + ".sprites.json";
            byte[]? settings = bundle.ReadBytes(settingsName);
            mFiles.Add((name, bundle.ReadBytes(name)!, settings is null ? [] : [(settingsName, settings)]));
        }
    }

    /// <summary>Changes one bit of a random file and reads the file.</summary>
    /// <returns>The name of the file, and what is wrong; null if nothing is.</returns>
    private (string File, string? Fault) ReadDamagedFile(Random random)
    {
        (string name, byte[] original, (string, byte[])[] settingsFile) = mFiles[random.Next(mFiles.Count)];
        byte[] bytes = [.. original];
        if (bytes.Length > 0)
            bytes[random.Next(bytes.Length)] ^= (byte)(1 << random.Next(8));
        mErrors.Clear();
        // The log leaves out lines that are repeated often, so give the file a new name.
        if (mKind == TEXT)
            name = Path.ChangeExtension(name, $"{random.Next()}{TEXT}");
        try
        {
            Read(name, bytes, settingsFile);
        }
        catch (Exception e)
        {
            return (name, e.ToString());
        }
        string file = Path.GetFileNameWithoutExtension(name);
        bool isNamed = mErrors.Count == 0 || mKind == BUNDLES || mErrors.Exists(error => error.Contains(file));
        return (name, isNamed ? null : $"the message doesn't name the file: {mErrors[0]}");
    }

    /// <summary>Packs a file into a bundle, unless it is one already, and uses all assets of the bundle.</summary>
    private void Read(string name, byte[] bytes, (string, byte[])[] settingsFile)
    {
        if (mKind != BUNDLES)
        {
            var bundle = new MemoryStream();
            BundleWriter.Write(bundle, new() { Name = DAMAGED, Assets = { [name] = [] } }, [(name, bytes), .. settingsFile]);
            bytes = bundle.ToArray();
        }
        BundleRequest request = Bundle.OpenAsync(bytes);
        while (!request.IsDone)
            mHost.Step();
        if (request.Bundle == null)
        {
            Log.Error($"{name}: {request.Error}");
            return;
        }
        foreach (EngineObject asset in request.Bundle.ReadAll<EngineObject>())
            Use(name, asset);
        request.Bundle.Close(withObjects: true);
        foreach (Transform root in SceneTree.Roots.ToArray())
            EngineObject.DestroyNow(root.SceneObject);
        mHost.Step();
    }

    private void Use(string name, EngineObject asset)
    {
        switch (asset)
        {
            case TextAsset text when mKind == TABLES:
                RunAndLogExpectedErrors(() => new StreamCfgData(text.Bytes).GetAllObject(), text.Name);
                break;
            case TextAsset text when mKind == SCHEMAS:
                RunAndLogExpectedErrors(() => SpTypeManager.Import(text.Text), text.Name);
                break;
            case TextAsset when mKind == TEXT && name.Contains(CONFIG):
                _ = JsonHelper.ParseJsonFileEx(Bundle.GetResourcePath(name), false);
                break;
            case TextAsset text when mKind == SCRIPT:
                if (LuaSyntax.FindError(text.Bytes) is var (line, problem))
                    Log.Error($"{text.Name}, {line}: {problem}");
                break;
            case Template template:
                template.Instantiate();
                break;
            case SceneFile scene:
                scene.OpenScene();
                break;
            case VideoClip video:
                video.DecodeImage(video.ImageCount / 2, new Color32[video.Width * video.Height]);
                break;
            case NavMesh mesh when !mesh.IsEmpty:
                mesh.FindPath(new(-9, 0, -9), new(9, 0, 9), new());
                mesh.SlideTo(new(0, 0, 0), new(30, 0, 5));
                break;
        }
    }

    /// <summary>Logs the exceptions that the callers of a reader in the game also catch.</summary>
    private static void RunAndLogExpectedErrors(Action read, string name)
    {
        try
        {
            read();
        }
        catch (Exception e) when (e is InvalidDataException or FormatException)
        {
            Log.Error($"{name}: {e.Message}");
        }
    }

    private void OnLogLine(LogLine line)
    {
        if (line.Level is LogLevel.Error or LogLevel.Exception)
            mErrors.Add($"{line.Text}\n{line.Stack}");
    }
}
