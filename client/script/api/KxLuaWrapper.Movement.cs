using System.Numerics;
using Kestrun.Entity;

namespace Kestrun;

/// <content>Where entities go, and whom the player touches.</content>
public static partial class KxLuaWrapper
{
    /// <summary>The hero runs in a direction until another one comes; zero stops him.</summary>
    public static void JoystickControl(float x, float y, float z) =>
        Scene?.JoystickControl(ScriptArguments.Place(x, y, z));

    /// <summary>Holds the hero where he is, or lets him go.</summary>
    public static void SetHeroLocked(bool isLocked)
    {
        if (SceneHelper.GetHeroData() is not { } hero)
            return;
        if (!isLocked)
        {
            hero.Unlock();
            return;
        }
        RoleStop(hero.id);
        hero.isLocked = true;
    }

    /// <summary>As if the player had tapped at a place of the screen, in pixels.</summary>
    public static void TouchScene(float x, float y, float z) => Scene?.TouchScene(ScriptArguments.Place(x, y, z));

    /// <summary>Who is at a place of the screen, in pixels, the nearest first, also behind others, but for the hero.</summary>
    public static long[] GetEntitiesAt(float x, float y) => Scene?.GetEntitiesAt(new(x, y)) ?? [];

    /// <summary>Keeps taps from the scene until it is undone.</summary>
    public static void TouchLock(bool isLocked) => Scene?.TouchLock(isLocked);

    /// <summary>Whether the device tells how it is held, which none does.</summary>
    public static bool GetGyroVector() => Scene?.GetGyroVector() ?? false;

    /// <summary>Sends somebody to a place, on foot.</summary>
    /// <param name="speed">Not used: everybody has his own.</param>
    /// <param name="isIngroneObstruct">Straight there, whatever stands in between.</param>
    public static bool RoleMove(long id, float x, float y, float z, float speed, bool isIngroneObstruct)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        if (GetEntity(id) is not { } entity)
            return false;
        entity.MoveToPoint(place, false, isIngroneObstruct);
        return true;
    }

    /// <summary>Puts somebody on the ground at a place.</summary>
    public static void RolePosition(long entityId, float x, float y, float z)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        GetEntity(entityId)?.UpdateToPoint(place);
    }

    /// <summary>Somebody stops where he is.</summary>
    public static void RoleStop(long entityId) => GetEntity(entityId)?.Stay();

    /// <summary>Takes somebody to a place at once. Online the server does that for the hero, by the kind of journey.</summary>
    public static void Transmit(long entityId, int type, float x, float y, float z)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        if (GetEntity(entityId) is not { } entity)
            return;
        entity.Transmit(type, place);
        if (SceneHelper.GetHeroData() is { } hero && hero.id == entityId && hero.IsSingleMode())
            Scene?.SendEvent(MgrEvent.OnHeroTransmited, entity.position.X, entity.position.Y, entity.position.Z);
    }

    /// <summary>Whether somebody can walk to a place.</summary>
    public static bool RoleCanReach(long id, float x, float y, float z)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        return GetEntity(id)?.CanReach(place) ?? false;
    }

    /// <summary>Whether one can walk between two places, and how far one gets. Heights don't count.</summary>
    /// <param name="checkDis">How far apart places are tried when the ground ends before the target; 0 for none.</param>
    public static bool CanReach(
        Vector3 sourcePosition, Vector3 targetPosition, float checkDis, out Vector3 lastPosition) =>
        CommonHelper.CanReach(ScriptArguments.Place(sourcePosition), ScriptArguments.Place(targetPosition),
            ScriptArguments.Number(checkDis, "distance"), out lastPosition);

    private static BaseEntity? GetEntity(long id) => SceneHelper.GetObjectById<BaseEntity>(id);
}
