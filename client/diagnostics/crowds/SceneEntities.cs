using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Finds the entities in the whole scene.</summary>
internal static class SceneEntities
{
    /// <summary>The radius in metres of a search that finds all entities of a scene.</summary>
    private const float WHOLE_SCENE_RADIUS = 10_000;

    /// <summary>
    /// Returns the IDs of all entities in the scene, including the hero. The search uses a new <see cref="PosData"/>,
    /// because that of the hero may still contain the result of a search with a smaller radius.
    /// </summary>
    public static List<long> GetAllIds(HeroData hero)
    {
        var middle = new PosData { scene = hero.scene };
        middle.SetPos(hero.coreData.position);
        return middle.GetAroundList(WHOLE_SCENE_RADIUS);
    }
}
