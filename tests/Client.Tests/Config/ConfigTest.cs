using System.Collections;
using System.Text;
using Engine;

namespace Kestrun.Tests.Config;

/// <summary>Base class of tests that load configuration. The configuration files are in memory.</summary>
public abstract class ConfigTest : WorldTest
{
    protected ConfigTest()
    {
        ResourceDefine.Init();
        ResourceHelper.Loader = LoadAsset;
    }

    protected override HostOptions Options => new() { PackagePath = Folder, DataPath = Folder };

    /// <summary>The configuration files by their paths, such as "Config/config.txt".</summary>
    protected Dictionary<string, byte[]> Files { get; } = [];

    /// <summary>The paths that the client has requested, in order. A path occurs once for each request.</summary>
    protected List<string> RequestedPaths { get; } = [];

    protected void AddFile(string path, string text) => AddFile(path, Encoding.UTF8.GetBytes(text));

    protected void AddFile(string path, byte[] bytes) => Files[path] = bytes;

    /// <summary>Writes a file to the disk, into the folder of the package.</summary>
    protected void WritePackageFile(string name, string text) => Folder.Write(name, text);

    protected void RunToEnd(IEnumerator routine)
    {
        Routine running = StreamManager.Instance.StartRoutine(routine);
        while (!running.IsDone)
            Step();
    }

    protected virtual byte[]? FindFile(string path) => Files.GetValueOrDefault(path);

    private TextAsset? LoadAsset(string path, Type type, bool keep)
    {
        RequestedPaths.Add(path);
        byte[]? bytes = FindFile(path);
        return bytes is null ? null : new TextAsset(Path.GetFileNameWithoutExtension(path), bytes);
    }
}
