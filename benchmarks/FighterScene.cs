using Engine;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;

namespace Kestrun.Benchmarks;

/// <summary>
/// A scene without a window that contains only the data of fighters, and not their models. It uses the tables and
/// schemas of the sample game.
/// </summary>
internal sealed class FighterScene : IDisposable
{
    private const string TABLES = "Config/stream/";

    private readonly Host mHost = new(new());
    private readonly IReadOnlyDictionary<string, string> mTables;

    /// <param name="tables">JSON tables that replace those of the sample game, by their names.</param>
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

    public int VisibleCount => Scene.GetInViewCount();

    public void Dispose() => mHost.Dispose();

    /// <summary>Runs a frame.</summary>
    public void Step() => mHost.Step(1 / 30f);

    /// <summary>Adds the hero. Without it, the scene doesn't update any entity.</summary>
    public void AddHero()
    {
        const long HERO_ID = 1;
        GlobalContext.loginManager.playerInfo.entityId = HERO_ID;
        Scene.CreateHero();
        Activate(HERO_ID);
    }

    /// <summary>
    /// Makes the scene update the data of an entity in every frame, and observe its changes.
    /// </summary>
    public void Activate(long id)
    {
        Scene.RegEntityData(id);
        Scene.SendEvent(MgrEvent.OnDataBind, id);
    }

    /// <summary>Adds a ram that is controlled by this client.</summary>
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
        bool isTable = path.StartsWith(TABLES, StringComparison.Ordinal);
        if (!isTable)
        {
            string resource = Path.Combine(SampleContent.Folder, "resources", path);
            return File.Exists(resource) ? new TextAsset(name, File.ReadAllBytes(resource)) : null;
        }
        if (mTables.TryGetValue(name, out string? json))
            return new TextAsset(name, TableCompiler.Compile(name, ResourceDefine.FindRecordClass(name)!, json));
        string table = Path.Combine(SampleContent.Folder, "tables", name + ".json");
        return File.Exists(table) ? new TextAsset(name, TableCompiler.Compile(table)) : null;
    }
}
