using System.Collections;
using System.Collections.Concurrent;
using Engine;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Tests.Config;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests that create scenes, without the rest of the client. They have the sample game's tables.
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

    /// <summary>Creates a scene with its managers. It has the data of entities, but no entities.</summary>
    protected static SceneManager CreateScene()
    {
        var scene = new SceneObject("scene").AddComponent<SceneManager>();
        scene.DoLoad();
        scene.entities = null;
        return scene;
    }

    /// <summary>Replaces a table of the sample game.</summary>
    /// <param name="json">The new table, in the same form as in the content folder.</param>
    protected void ReplaceTable(string table, string json)
    {
        Files[$"{TABLES}{table}.bytes"] = TableCompiler.Compile(table, ResourceDefine.FindRecordClass(table)!, json);
        LoadTables();
    }

    private static void LoadTables()
    {
        RunWithoutFrames(StreamManager.Instance.ReLoad());
        EntityUtil.ClearAll();
    }

    /// <summary>
    /// Runs a coroutine to its end without any frame. In a frame, entities in the scene would use tables that aren't loaded
    /// yet.
    /// </summary>
    private static void RunWithoutFrames(IEnumerator steps)
    {
        while (steps.MoveNext())
        {
            if (steps.Current is IEnumerator inner)
                RunWithoutFrames(inner);
        }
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
