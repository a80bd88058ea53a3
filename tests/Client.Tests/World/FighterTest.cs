using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;

namespace Kestrun.Tests;

/// <summary>The base of tests about single fighters, with small tables of their own beside the sample game's.</summary>
public abstract class FighterTest : SceneTest
{
    protected FighterTest() => Scene = NewScene();

    protected SceneManager Scene { get; }

    /// <summary>Tables as JSON, by name.</summary>
    protected abstract IReadOnlyDictionary<string, string> Tables { get; }

    /// <param name="id">0 for one whom the client simulates.</param>
    protected MonsterData NewRam(long id = 0)
    {
        var ram = (MonsterData)Scene.CreateEntityAndData(new MonsterCoreData { id = id, etype = EntityType.Monster })!;
        ram.coreProp.SetUseLocal(true);
        ram.coreProp.Parse(new() { ["hpMax"] = 1000, ["hp"] = 500L, ["atk"] = 1234, ["speed"] = 3f });
        return ram;
    }

    protected override byte[]? Find(string path)
    {
        string name = Path.GetFileNameWithoutExtension(path);
        return Tables.TryGetValue(name, out string? json)
            ? TableCompiler.Compile(path, ResourceDefine.FindRecordClass(name)!, json)
            : base.Find(path);
    }
}
