using System.Numerics;

namespace Kestrun.Data;

/// <content>Handles the events that move entities or teleport them.</content>
public sealed partial class AoiMgr
{
    private void MoveEntity(SpObject record, EntityData data)
    {
        Vector3 position = ProtoHelper.ToVector3(record, "curx", "cury", "curz");
        Vector3 target = ProtoHelper.ToVector3(record, "tarx", "tary", "tarz");
        float speed = ProtoHelper.ToFloat(record.GetRequired(PropDefine.speed));
        bool isSkilling = record["isSkilling"]?.AsInt() == 1;
        Vector3? forward = ReadForward(record);

        if (mScene.GetObjectById<ISceneEntity>(data.id) is { } entity)
        {
            entity.FollowServer(new ServerMove(position, target, speed, forward, isSkilling));
            return;
        }
        // If the event has a direction, the entity stops at the target, so it can appear there.
        Vector3 start = forward is null ? position : target;
        SetStartPosition(data.coreData, start, forward);
    }

    /// <summary>
    /// Sets the position and direction with which an entity will appear. The entity itself doesn't exist yet.
    /// </summary>
    private static void SetStartPosition(BaseCoreData core, Vector3 position, Vector3? forward)
    {
        core.position = position;
        if (forward is { } direction)
            core.FaceDirection(direction);
    }

    private void TransmitPosition(SpObject record, EntityData data)
    {
        Vector3 position = ReadPosition(record);
        if (mScene.GetObjectById<ISceneEntity>(data.id) is not { } entity)
            return;
        entity.position = position;
        if (!mScene.IsHero(data.id))
            return;
        mScene.GetHeroData()?.UnlockMovement();
        // The entity is placed on the ground, so its height may differ from the server's.
        Vector3 placed = entity.position;
        mScene.SendEvent(MgrEvent.OnHeroTransmited, placed.X, placed.Y, placed.Z);
    }
}
