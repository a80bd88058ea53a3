using System.Numerics;
using Engine;
using Kestrun.Entity;

namespace Kestrun;

/// <content>What entities do: skills, motions, turns.</content>
public static partial class KxLuaWrapper
{
    /// <summary>A fighter uses a skill towards a direction, as soon as he can; false for whoever doesn't fight.</summary>
    /// <param name="targetId">-1 for none.</param>
    /// <param name="autoNext">The next one of its chain follows by itself.</param>
    public static bool RoleSkill(
        long id, int exprID, float x, float y, float z, int skillLvl, long targetId, bool autoNext)
    {
        Vector3 direction = ScriptArguments.Place(x, y, z);
        if (SceneHelper.GetObjectById<FightEntity>(id) is not { } fighter || GetFighter(id) is not { } data)
            return false;
        data.aoiSkillData.forward = direction;
        fighter.UseSkill(exprID, skillLvl, targetId, autoNext);
        return true;
    }

    /// <summary>No other skill follows the one that runs.</summary>
    public static void RoleStopSkill(long entityId) => SceneHelper.GetObjectById<FightEntity>(entityId)?.StopSkill();

    /// <summary>Somebody moves like this, once, perhaps by another file than his own.</summary>
    public static void PlayMotion(long entityId, string? motionName, string? extraMotionPath) =>
        GetEntity(entityId)?.PlayMotion(motionName, false, extraMotionPath);

    /// <summary>A player waves, dances or sits down.</summary>
    public static void PlayDanceMotion(long entityId, string? motionName)
    {
        if (!string.IsNullOrEmpty(motionName))
            SceneHelper.GetObjectById<PlayerEntity>(entityId)?.PlayDanceMotion(motionName);
    }

    /// <summary>Somebody stays in his state, whatever happens, until it is undone.</summary>
    public static void PauseSM(long entityId, bool enable) => GetEntity(entityId)?.PauseSM(enable);

    /// <summary>Somebody turns to a place, at once or by so many degrees a second.</summary>
    public static void FaceToPoint(long entityId, float x, float y, float z, bool isAnim, float rotateSpeed)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        GetEntity(entityId)?.FaceToPoint(place, isAnim, ScriptArguments.Number(rotateSpeed, "speed"));
    }

    /// <summary>Turns somebody as these degrees say, at once or by so many a second.</summary>
    public static void RoleRotation(long entityId, float x, float y, float z, bool isAnim, float rotateSpeed)
    {
        Vector3 direction = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(ScriptArguments.Place(x, y, z)));
        GetEntity(entityId)?.FaceToDirection(direction, isAnim, ScriptArguments.Number(rotateSpeed, "speed"));
    }

    /// <summary>How somebody's model is turned.</summary>
    public static Quaternion GetRoleRotation(long entityId)
    {
        Transform? model = GetEntity(entityId)?.transform;
        return model == null ? Quaternion.Identity : model.Rotation;
    }

    /// <summary>Turns by the second rotation, then by the first.</summary>
    public static Quaternion QuaternionMultiply(Quaternion rot1, Quaternion rot2) => rot1 * rot2;
}
