using System.Numerics;
using Engine;
using Kestrun.Entity;

namespace Kestrun;

/// <content>Actions of entities: skills, motions and turns.</content>
public static partial class KxLuaWrapper
{
    /// <summary>
    /// Lets a fighter use a skill in a direction, as soon as it can. Returns false if the entity isn't a fighter.
    /// </summary>
    /// <param name="targetId">The ID of the target, or -1 for none.</param>
    /// <param name="autoNext">True if the next skill of the chain follows automatically.</param>
    public static bool RoleSkill(
        long id, int exprID, float x, float y, float z, int skillLvl, long targetId, bool autoNext)
    {
        Vector3 direction = ScriptArguments.CheckPosition(x, y, z);
        if (SceneHelper.GetObjectById<FightEntity>(id) is not { } fighter || GetFighter(id) is not { } data)
            return false;
        data.aoiSkillData.forward = direction;
        fighter.UseSkill(exprID, skillLvl, targetId, autoNext);
        // The result is true even if the skill can't start now.
        return true;
    }

    /// <summary>Ends a chain of skills after the current skill.</summary>
    public static void RoleStopSkill(long entityId) => SceneHelper.GetObjectById<FightEntity>(entityId)?.StopSkill();

    /// <summary>
    /// Plays a motion of an entity once. The last argument can name another file that contains the motion.
    /// </summary>
    public static void PlayMotion(long entityId, string? motionName, string? extraMotionPath) =>
        GetEntity(entityId)?.PlayMotion(motionName, isFix: false, extraMotionPath);

    /// <summary>Plays an emote of a player, such as waving, dancing or sitting down.</summary>
    public static void PlayDanceMotion(long entityId, string? motionName)
    {
        if (!string.IsNullOrEmpty(motionName))
            SceneHelper.GetObjectById<PlayerEntity>(entityId)?.PlayDanceMotion(motionName);
    }

    /// <summary>Keeps an entity in its current state, or lets the state change again.</summary>
    public static void PauseSM(long entityId, bool enable) => GetEntity(entityId)?.PauseSM(enable);

    /// <summary>Turns an entity towards a position, either immediately or with a speed in degrees per second.</summary>
    public static void FaceToPoint(long entityId, float x, float y, float z, bool isAnim, float rotateSpeed)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        GetEntity(entityId)?.FaceToPoint(position, isAnim, ScriptArguments.CheckNumber(rotateSpeed, "speed"));
    }

    /// <summary>
    /// Turns an entity to the given angles, either immediately or with a speed in degrees per second.
    /// </summary>
    public static void RoleRotation(long entityId, float x, float y, float z, bool isAnim, float rotateSpeed)
    {
        Quaternion rotation = Angles.ToRotation(ScriptArguments.CheckPosition(x, y, z));
        Vector3 direction = Vector3.Transform(Vector3.UnitZ, rotation);
        GetEntity(entityId)?.FaceToDirection(direction, isAnim, ScriptArguments.CheckNumber(rotateSpeed, "speed"));
    }

    /// <summary>Returns the rotation of an entity's model.</summary>
    public static Quaternion GetRoleRotation(long entityId)
    {
        Transform? model = GetEntity(entityId)?.transform;
        return model == null ? Quaternion.Identity : model.Rotation;
    }

    /// <summary>Combines two rotations. The second one is applied first.</summary>
    public static Quaternion QuaternionMultiply(Quaternion rot1, Quaternion rot2) => rot1 * rot2;
}
