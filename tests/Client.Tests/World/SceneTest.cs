using System.Collections;
using System.Collections.Concurrent;
using Engine;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Tests.Config;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests that make scenes of their own, without the rest of the client. They have the sample game's tables.
/// </summary>
public abstract class SceneTest : ConfigTest
{
    private const string TABLES = "Config/stream/";

    private static readonly ConcurrentDictionary<string, byte[]?> mFiles = [];

    protected SceneTest()
    {
        GlobalContext.eventDispatcher = EventDispatcher.Instance;
        GlobalContext.performManager = PerformManager.Instance;
        GlobalContext.loginManager = LoginManager.Instance;
        GlobalContext.platformManager = PlatformManager.Instance;
        GlobalContext.protoManager = ProtoManager.Instance;
        RunToEnd(StreamManager.Instance.DoLoad());
        LoadTables();
    }

    /// <summary>
    /// A scene with its managers, but nobody makes entities of its data. Whatever is to live in it is handed this one.
    /// </summary>
    protected static SceneManager NewScene()
    {
        var scene = new SceneObject("scene").AddComponent<SceneManager>();
        scene.DoLoad();
        scene.entities = null;
        return scene;
    }

    /// <summary>Other records in place of a table of the sample game.</summary>
    protected void Replace(string table, string json)
    {
        Files[$"{TABLES}{table}.bytes"] = TableCompiler.Compile(table, ResourceDefine.FindRecordClass(table)!, json);
        LoadTables();
    }

    private static void LoadTables()
    {
        Finish(StreamManager.Instance.ReLoad());
        EntityUtil.ClearAll();
    }

    /// <summary>Without a frame: who stands in a scene already would ask for tables that are still to come.</summary>
    private static void Finish(IEnumerator steps)
    {
        while (steps.MoveNext())
            if (steps.Current is IEnumerator inner)
                Finish(inner);
    }

    protected override byte[]? FindFile(string path) => base.FindFile(path) ?? mFiles.GetOrAdd(path, Read);

    private static byte[]? Read(string path)
    {
        bool isTable = path.StartsWith(TABLES, StringComparison.Ordinal);
        string file = isTable
            ? Path.Combine(SampleContent.Folder, "tables", Path.ChangeExtension(path[TABLES.Length..], ".json"))
            : Path.Combine(SampleContent.Folder, "resources", path);
        if (!File.Exists(file))
            return null;
        return isTable ? TableCompiler.Compile(file) : File.ReadAllBytes(file);
    }
}
