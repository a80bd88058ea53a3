using System.Numerics;
using Kestrun.Entity;

namespace Kestrun;

/// <content>Where entities go and look, and whom the player touches.</content>
public static partial class KxLuaWrapper
{
    /// <summary>The hero runs in a direction until another one comes; zero stops him.</summary>
    public static void JoystickControl(float x, float y, float z)
    {
        if (GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.JoystickControl(new Vector3(x, y, z));
    }

    /// <summary>As if the player had tapped at a place of the screen, in pixels.</summary>
    public static void TouchScene(float x, float y, float z)
    {
        if (GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.TouchScene(new Vector3(x, y, z));
    }

    /// <param name="speed">Not used: everybody has his own.</param>
    /// <param name="isIngroneObstruct">Straight there, whatever stands in between.</param>
    public static bool RoleMove(long id, float x, float y, float z, float speed, bool isIngroneObstruct)
    {
        if (SceneHelper.GetObjectById<BaseEntity>(id) is not { } entity)
            return false;
        entity.MoveToPoint(new Vector3(x, y, z), false, isIngroneObstruct);
        return true;
    }

    public static void RoleStop(long entityId) => SceneHelper.GetObjectById<BaseEntity>(entityId)?.StopMove();
}
