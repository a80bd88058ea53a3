using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The base of tests about single fighters.</summary>
public abstract class FighterTest : SceneTest
{
    // The properties of all monsters that the tests create.

    protected const int MAX_HEALTH = 1000;
    protected const long HEALTH = 500;
    protected const int ATTACK = 1234;
    protected const float SPEED = 3;

    protected FighterTest() => Scene = CreateScene();

    protected SceneManager Scene { get; }

    /// <param name="id">0 for a monster that the client simulates, any other ID for one that the server controls.</param>
    protected MonsterData CreateMonster(long id = 0)
    {
        var monster = (MonsterData)Scene.CreateEntityAndData(new MonsterCoreData { id = id, etype = EntityType.Monster })!;
        monster.coreProp.SetUseLocal(true);
        monster.coreProp.Parse(new()
        {
            ["hpMax"] = MAX_HEALTH, ["hp"] = HEALTH, ["atk"] = ATTACK, ["speed"] = SPEED, ["visibleFlag"] = true,
        });
        return monster;
    }
}
