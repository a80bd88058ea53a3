using System.Diagnostics;
using System.Text;
using Engine;
using Kestrun.Packer;
using Lua;
using Stream;

namespace Kestrun.Benchmarks;

/// <summary>
/// One bit after the other is flipped in files of each kind that the game loads, and the game's own reader gets them, in a
/// process for each kind: dotnet run -c Release --project benchmarks -- damage 2000. Nothing may crash, hang or fill the memory,
/// and an error names its file.
/// </summary>
internal sealed class DamagedContent : IDisposable
{
    /// <summary>Megabytes that a client may use.</summary>
    private const int MOST_MEMORY = 600;
    private const double LONGEST_SECONDS = 5;
    private const int PATIENCE = 900_000;
    private const string TABLES = "Config/stream/", MESSAGES = "Proto/", BUNDLES = "bundles", SCRIPT = ".lua", TEXT = ".txt",
        CONFIG = "Config/";
    private const string DAMAGED = "damaged";

    private readonly Host mHost = new(new() { PackagePath = Tests.Stage.Package });
    private readonly List<(string Name, byte[] Bytes, (string, byte[])[] Beside)> mFiles = [];
    private readonly List<string> mErrors = [];
    private readonly string mKind;

    private DamagedContent(string kind)
    {
        mKind = kind;
        GameLayers.Define();
        ResourceHelper.Loader = (path, type, _) => Assets.Find(path, type);
        foreach (string path in Directory.GetFiles(Path.Combine(Tests.SamplePackage.Folder, "bundles"), "*.assets"))
        {
            // What others need is there, too.
            Bundle bundle = Bundle.Open(path)!;
            if (kind == BUNDLES)
                mFiles.Add((Path.GetFileName(path), File.ReadAllBytes(path), []));
            else
                Take(bundle);
        }
        Log.Received += Note;
    }

    /// <summary>All kinds, each in a process that may die of it.</summary>
    public static int Run(int count)
    {
        int bad = 0;
        foreach (string kind in FindKinds())
        {
            using Process reader = Process.Start("dotnet", [typeof(DamagedContent).Assembly.Location, DAMAGED, kind, $"{count}"]);
            if (!reader.WaitForExit(PATIENCE))
                reader.Kill();
            reader.WaitForExit();
            if (reader.ExitCode == 0)
                continue;
            bad++;
            Console.WriteLine($"{kind}: NOT WELL, {reader.ExitCode}");
        }
        return bad;
    }

    public static int Read(string kind, int count)
    {
        TextWriter console = Console.Out;
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        using var run = new DamagedContent(kind);
        int refused = 0, bad = 0;
        double slowest = 0;
        long most = 0;
        for (int i = 0; i < count; i++)
        {
            long start = Stopwatch.GetTimestamp();
            File.WriteAllText("/proc/self/clear_refs", "5");
            (string file, string? fault) = run.Try(new Random(i));
            double seconds = Stopwatch.GetElapsedTime(start).TotalSeconds;
            long memory = FindPeak();
            (slowest, most) = (Math.Max(slowest, seconds), Math.Max(most, memory));
            refused += run.mErrors.Count > 0 ? 1 : 0;
            fault ??= seconds > LONGEST_SECONDS ? $"took {seconds:F0} s" : memory > MOST_MEMORY ? $"took {memory} MB" : null;
            if (fault is null)
                continue;
            bad++;
            console.WriteLine($"  {file}, seed {i}: {fault}");
        }
        console.WriteLine(
            $"{kind}: {count} read, {refused} of them with an error, {bad} not well, the slowest {slowest:F2} s, {most} MB at most");
        return bad == 0 ? 0 : 1;
    }

    public void Dispose() => mHost.Dispose();

    private static IEnumerable<string> FindKinds()
    {
        using var host = new Host(new() { PackagePath = Tests.Stage.Package });
        string[] files = Directory.GetFiles(Path.Combine(Tests.SamplePackage.Folder, "bundles"), "*.assets");
        return [BUNDLES, .. files.Select(Bundle.Open).SelectMany(bundle => bundle!.AssetNames).Select(KindOf).Distinct().Order()];
    }

    private static string KindOf(string name) => name.Contains(TABLES) ? TABLES
        : name.Contains(MESSAGES) ? MESSAGES
        : Path.GetExtension(name);

    /// <summary>Megabytes since it was last asked to forget.</summary>
    private static long FindPeak() => long.Parse(File.ReadLines("/proc/self/status")
        .First(line => line.StartsWith("VmHWM", StringComparison.Ordinal)).Split(' ', StringSplitOptions.RemoveEmptyEntries)[^2]) >> 10;

    private void Take(Bundle bundle)
    {
        foreach (string name in bundle.AssetNames.Where(name => KindOf(name) == mKind))
        {
            string settings = Path.ChangeExtension(name, null) + ".sprites.json";
            mFiles.Add((name, bundle.ReadBytes(name)!, bundle.ReadBytes(settings) is { } beside ? [(settings, beside)] : []));
        }
    }

    private (string File, string? Fault) Try(Random dice)
    {
        (string name, byte[] whole, (string, byte[])[] beside) = mFiles[dice.Next(mFiles.Count)];
        byte[] bytes = [.. whole];
        if (bytes.Length > 0)
            bytes[dice.Next(bytes.Length)] ^= (byte)(1 << dice.Next(8));
        mErrors.Clear();
        // The log leaves out lines that come again and again.
        if (mKind == TEXT)
            name = Path.ChangeExtension(name, $"{dice.Next()}{TEXT}");
        try
        {
            Read(name, bytes, beside);
        }
        catch (Exception e)
        {
            return (name, e.ToString());
        }
        string file = Path.GetFileNameWithoutExtension(name);
        bool isNamed = mErrors.Count == 0 || mKind == BUNDLES || mErrors.Exists(error => error.Contains(file));
        return (name, isNamed ? null : $"isn't named: {mErrors[0]}");
    }

    private void Read(string name, byte[] bytes, (string, byte[])[] beside)
    {
        if (mKind != BUNDLES)
        {
            var packed = new MemoryStream();
            BundleWriter.Write(packed, new() { Name = DAMAGED, Assets = { [name] = [] } }, [(name, bytes), .. beside]);
            bytes = packed.ToArray();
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
                Expect(() => new StreamCfgData(text.Bytes).GetAllObject(), text.Name);
                break;
            case TextAsset text when mKind == MESSAGES:
                Expect(() => SpTypeManager.Import(text.Text), text.Name);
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
                scene.Open();
                break;
            case VideoClip film:
                film.DecodeImage(film.ImageCount / 2, new Color32[film.Width * film.Height]);
                break;
            case NavMesh mesh when !mesh.IsEmpty:
                mesh.FindPath(new(-9, 0, -9), new(9, 0, 9), new());
                mesh.SlideTo(new(0, 0, 0), new(30, 0, 5));
                break;
        }
    }

    /// <summary>What its callers expect, and tell.</summary>
    private static void Expect(Action read, string name)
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

    private void Note(LogLine line)
    {
        if (line.Level is LogLevel.Error or LogLevel.Exception)
            mErrors.Add($"{line.Text}\n{line.Stack}");
    }
}
