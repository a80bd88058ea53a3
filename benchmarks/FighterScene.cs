using Engine;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;

namespace Kestrun.Benchmarks;

/// <summary>
/// A scene without a window, for the data of as many fighters as a benchmark wants. It has the sample game's tables and
/// schemas, but for the tables that the benchmark brings, as JSON by their names.
/// </summary>
internal sealed class FighterScene : IDisposable
{
    private const string TABLES = "Config/stream/";

    private readonly Host mHost = new(new());
    private readonly IReadOnlyDictionary<string, string> mTables;

    public FighterScene(IReadOnlyDictionary<string, string> tables)
    {
        mTables = tables;
        GlobalContext.eventDispatcher = EventDispatcher.Instance;
        GlobalContext.performManager = PerformManager.Instance;
        GlobalContext.loginManager = LoginManager.Instance;
        ResourceDefine.Init();
        ResourceHelper.Loader = (path, _, _) => Read(path);
        GlobalContext.protoManager = ProtoManager.Instance;
        Routine loading = StreamManager.Instance.StartRoutine(StreamManager.Instance.ReLoad());
        while (!loading.IsDone)
            Step();
        Scene = new SceneObject("scene").AddComponent<SceneManager>();
        Scene.DoLoad();
        Scene.entities = null;
    }

    public SceneManager Scene { get; }

    public int InView => Scene.GetInViewCount();

    public void Dispose() => mHost.Dispose();

    /// <summary>The clock goes on by a frame.</summary>
    public void Step() => mHost.Step(1 / 30f);

    /// <summary>The hero, without whom nobody is stepped.</summary>
    public void AddHero()
    {
        GlobalContext.loginManager.playerInfo.entityId = 1;
        Scene.CreateHero();
        Enter(1);
    }

    /// <summary>The entity stands: from now on its data is stepped in every frame, and its changes are heard.</summary>
    public void Enter(long id)
    {
        Scene.RegEntityData(id);
        Scene.SendEvent(MgrEvent.OnDataBind, id);
    }

    /// <summary>A ram whom the client simulates.</summary>
    public MonsterData AddRam()
    {
        var core = new MonsterCoreData { etype = EntityType.Monster, configID = 21 };
        var ram = (MonsterData)Scene.CreateEntityAndData(core)!;
        ram.coreProp.SetUseLocal(true);
        ram.coreProp.Parse(new() { ["hpMax"] = 1000, ["hp"] = 1000L, ["atk"] = 50, ["speed"] = 3f });
        return ram;
    }

    private TextAsset? Read(string path)
    {
        string name = Path.GetFileNameWithoutExtension(path);
        if (!path.StartsWith(TABLES, StringComparison.Ordinal))
        {
            string resource = Path.Combine(SampleContent.Folder, "resources", path);
            return File.Exists(resource) ? new TextAsset(name, File.ReadAllBytes(resource)) : null;
        }
        if (mTables.TryGetValue(name, out string? json))
            return new TextAsset(name, TableCompiler.Compile(name, ResourceDefine.FindRecordClass(name)!, json));
        string file = Path.Combine(SampleContent.Folder, "tables", name + ".json");
        return File.Exists(file) ? new TextAsset(name, TableCompiler.Compile(file)) : null;
    }
}
