using System.Numerics;

namespace Kestrun;

/// <summary>Who knows the entities that stand in the scene. Their data hears of them only through this.</summary>
public interface IEntityRegistry
{
    /// <summary>Somebody of that id stands in the scene.</summary>
    bool IsExist(long id);
    T? GetObjectById<T>(long id) where T : class;
    /// <summary>Entities that wait to be used again.</summary>
    int GetCacheCount();
}

/// <summary>What the data of an entity may ask of it directly. All else goes through the data's nodes.</summary>
public interface ISceneEntity
{
    /// <summary>Setting it places the entity there at once and ends its move.</summary>
    Vector3 position { get; set; }

    /// <summary>A blow, a roll, a throw or a jump that it was told of has yet to begin, or it has yet to rise from the dead.</summary>
    bool IsAboutToAct { get; }

    /// <param name="isForce">Whatever it is doing.</param>
    /// <param name="isIngroneObstruct">Straight there, whatever stands in between.</param>
    void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct);

    /// <summary>It stops where it is, and is to stand there from now on.</summary>
    void Stay();

    /// <summary>It runs, and its way leads on from there.</summary>
    bool HasPassed(Vector3 place);

    /// <summary>It comes to stand there and looks in that direction, as soon as what it does allows it.</summary>
    void StandAt(Vector3 place, Vector3 forward);

    /// <summary>
    /// While nobody sees it, it passes from one place to the other in its time, whatever stands in between. Who sees it meanwhile
    /// finds it on its way.
    /// </summary>
    /// <param name="speed">Metres a second.</param>
    /// <param name="forward">Where it looks then; null if it goes on.</param>
    /// <returns>False when it is in view.</returns>
    bool TryPass(Vector3 start, Vector3 end, float speed, Vector3? forward);

    /// <summary>On the ways that it is sent from now on it is by so much faster than its speed.</summary>
    void Hurry(float haste);

    /// <summary>Shows the entity, if it is to be seen at all, or hides it.</summary>
    void UpdateVisible(bool visible);
}
