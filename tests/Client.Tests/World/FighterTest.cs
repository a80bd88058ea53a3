using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The base of tests about single fighters.</summary>
public abstract class FighterTest : SceneTest
{
    protected FighterTest() => Scene = NewScene();

    protected SceneManager Scene { get; }

    /// <param name="id">0 for one whom the client simulates.</param>
    protected MonsterData NewRam(long id = 0)
    {
        var ram = (MonsterData)Scene.CreateEntityAndData(new MonsterCoreData { id = id, etype = EntityType.Monster })!;
        ram.coreProp.SetUseLocal(true);
        ram.coreProp.Parse(new() { ["hpMax"] = 1000, ["hp"] = 500L, ["atk"] = 1234, ["speed"] = 3f, ["visibleFlag"] = true });
        return ram;
    }
}
