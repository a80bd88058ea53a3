using System.Numerics;
using Kestrun.Entity;

namespace Kestrun;

/// <content>The movement of entities, and clicks on the scene.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Lets the hero run in a direction. The direction (0, 0, 0) stops the hero.</summary>
    public static void JoystickControl(float x, float y, float z) =>
        Scene?.JoystickControl(ScriptArguments.CheckPosition(x, y, z));

    /// <summary>Keeps the hero at the current position, or lets the hero move again.</summary>
    public static void SetHeroLocked(bool isLocked)
    {
        if (SceneHelper.GetHeroData() is not { } hero)
            return;
        if (!isLocked)
        {
            hero.UnlockMovement();
            return;
        }
        RoleStop(hero.id);
        hero.isLocked = true;
    }

    /// <summary>Does the same as a click of the player at this position on the screen (in pixels).</summary>
    public static void TouchScene(float x, float y, float z) => Scene?.TouchScene(ScriptArguments.CheckPosition(x, y, z));

    /// <summary>
    /// Returns the IDs of all entities at this position on the screen (in pixels), except the hero. The nearest entity
    /// is first, and those behind it follow.
    /// </summary>
    public static long[] GetEntitiesAt(float x, float y) => Scene?.GetEntitiesAt(new(x, y)) ?? [];

    /// <summary>Makes the scene ignore clicks, or react to them again.</summary>
    public static void TouchLock(bool isLocked) => Scene?.TouchLock(isLocked);

    /// <summary>Always false, because no device reports how it is held.</summary>
    public static bool GetGyroVector() => Scene?.GetGyroVector() ?? false;

    /// <summary>
    /// Lets an entity walk to a position. If the last argument is true, it walks straight through obstacles. The
    /// argument for the speed has no effect.
    /// </summary>
    public static bool RoleMove(long id, float x, float y, float z, float speed, bool isIngroneObstruct)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        if (GetEntity(id) is not { } entity)
            return false;
        entity.MoveToPoint(position, isForce: false, isIngroneObstruct);
        return true;
    }

    /// <summary>Places an entity on the ground at a position.</summary>
    public static void RolePosition(long entityId, float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        GetEntity(entityId)?.UpdateToPoint(position);
    }

    /// <summary>Stops an entity at its current position.</summary>
    public static void RoleStop(long entityId) => GetEntity(entityId)?.Stay();

    /// <summary>
    /// Teleports an entity to a position. Online, the hero is only teleported if the server agrees. The type is sent to
    /// the server, and the included server ignores it.
    /// </summary>
    public static void Transmit(long entityId, int type, float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        if (GetEntity(entityId) is not { } entity)
            return;
        entity.Transmit(type, position);
        bool isOfflineHero = SceneHelper.GetHeroData() is { } hero && hero.id == entityId && hero.IsSingleMode();
        if (isOfflineHero)
            Scene?.SendEvent(MgrEvent.OnHeroTransmited, entity.position.X, entity.position.Y, entity.position.Z);
    }

    /// <summary>True if an entity can walk to a position.</summary>
    public static bool RoleCanReach(long id, float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        return GetEntity(id)?.CanReach(position) ?? false;
    }

    /// <summary>
    /// Returns whether there is a path on foot between two positions, and the last position that can be reached.
    /// Heights are ignored.
    /// </summary>
    /// <param name="checkDis">
    /// If the ground ends before the target, positions nearer to the start are tried in steps of this distance. 0 to
    /// try none.
    /// </param>
    public static bool CanReach(
        Vector3 sourcePosition, Vector3 targetPosition, float checkDis, out Vector3 lastPosition) =>
        CommonHelper.CanReach(ScriptArguments.CheckPosition(sourcePosition), ScriptArguments.CheckPosition(targetPosition),
            ScriptArguments.CheckNumber(checkDis, "distance"), out lastPosition);

    private static BaseEntity? GetEntity(long id) => SceneHelper.GetObjectById<BaseEntity>(id);
}
