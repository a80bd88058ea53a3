using System.Numerics;

namespace Kestrun;

/// <summary>
/// The entities that exist in the scene. The classes that hold the data of entities reach them only through this
/// interface.
/// </summary>
public interface IEntityRegistry
{
    /// <summary>Returns whether an entity with this ID exists.</summary>
    bool IsExist(long id);
    T? GetObjectById<T>(long id) where T : class;
    /// <summary>Returns the number of removed entities that are kept for reuse.</summary>
    int GetCacheCount();
}

/// <summary>
/// The members of an entity that its data and the server's events may use directly. For everything else, they change a
/// node of the entity's data, and the entity reacts to that.
/// </summary>
public interface ISceneEntity
{
    /// <summary>The entity's position. Setting it moves the entity there at once and ends its movement.</summary>
    Vector3 position { get; set; }

    /// <summary>
    /// True while the entity still has to start an action that it has received: an attack, a roll, a throw, a jump or a
    /// revival.
    /// </summary>
    bool HasPendingAction { get; }

    /// <summary>Makes the entity walk to a position.</summary>
    /// <param name="isForce">True to interrupt the entity's current action.</param>
    /// <param name="isIngroneObstruct">True to walk straight through obstacles.</param>
    void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct);

    /// <summary>Moves the entity as the server says.</summary>
    void FollowServer(in ServerMove move);

    /// <summary>
    /// Shows the entity if the argument is true and the rules for visibility allow it. Otherwise hides the entity.
    /// </summary>
    void UpdateVisible(bool visible);
}
