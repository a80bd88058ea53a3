using System.Collections;
using System.Text;
using Engine;

namespace Kestrun.Tests.Config;

/// <summary>The base of tests that load configuration, from text resources that lie in memory.</summary>
public abstract class ConfigTest : WorldTest
{
    protected ConfigTest()
    {
        ResourceDefine.Init();
        ResourceHelper.Loader = Load;
    }

    protected override HostOptions Options => new() { PackagePath = Folder, DataPath = Folder };

    protected Dictionary<string, byte[]> Files { get; } = [];

    /// <summary>The paths that were asked for, in turn.</summary>
    protected List<string> Asked { get; } = [];

    protected void Put(string path, string text) => Put(path, Encoding.UTF8.GetBytes(text));

    protected void Put(string path, byte[] bytes) => Files[path] = bytes;

    /// <summary>Writes a loose file of the package.</summary>
    protected void Write(string name, string text) => Folder.Write(name, text);

    protected void Run(IEnumerator steps)
    {
        var routine = StreamManager.Instance.StartRoutine(steps);
        while (!routine.IsDone)
            Step();
    }

    protected virtual byte[]? Find(string path) => Files.GetValueOrDefault(path);

    private TextAsset? Load(string path, Type type, bool keep)
    {
        Asked.Add(path);
        return Find(path) is { } bytes ? new TextAsset(Path.GetFileNameWithoutExtension(path), bytes) : null;
    }
}
