using Kestrun.Game;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Data;

/// <summary>
/// The events from the server that one entity hasn't handled yet, oldest first. Changes of properties are applied as
/// soon as the entity exists. Actions are applied one after another: each waits until the entity has started the
/// previous one.
/// </summary>
internal sealed class EntityEventQueue(AoiMgr reader, SceneManager scene, long id)
{
    /// <summary>
    /// The number of frames that an event can wait. After that it is applied at once, or dropped if the entity still
    /// doesn't exist.
    /// </summary>
    private const int PACK_TIME_OUT = 1000;
    /// <summary>
    /// The maximum number of events that wait. A correct server doesn't send so many before the entity exists.
    /// </summary>
    private const int MAX_EVENTS = 2000;

    private readonly Queue<AoiMsgStruct> mEvents = [];
    /// <summary>True if an action is waiting. All later actions have to wait, too.</summary>
    private bool mIsActionWaiting;

    public int Count => mEvents.Count;

    /// <summary>The entity, or null if it doesn't exist yet or will be removed.</summary>
    private ISceneEntity? CurrentEntity =>
        scene.GetEntityData(id) is { isLeaving: false } ? scene.GetObjectById<ISceneEntity>(id) : null;

    /// <summary>Applies a new event at once if possible. Otherwise the event waits.</summary>
    public void Receive(in AoiMsgStruct entry)
    {
        var type = (AOIType)entry.type;
        bool isAddOrRemove = type is AOIType.EntityAdd or AOIType.EntityDel;
        if (isAddOrRemove && CurrentEntity is null)
        {
            // All waiting events are about an entity that is gone or was never created.
            Clear();
        }
        else if (type == AOIType.EntityDel)
        {
            // The entity is removed, so its waiting events are dropped. Events from the next EntityAdd on are kept,
            // because they belong to a new entity with the same ID.
            while (mEvents.TryPeek(out AoiMsgStruct next) && (AOIType)next.type != AOIType.EntityAdd)
                DropOldest();
        }

        if (mEvents.Count == MAX_EVENTS)
            DropOldest();
        ApplyOrEnqueue(entry);
    }

    /// <summary>Tries to apply the waiting events again. Called once in each frame.</summary>
    public void RetryWaitingEvents()
    {
        mIsActionWaiting = false;
        // Events that still have to wait are added to the queue again, so handle only those that are in it now. An event
        // may end the session, which clears the queue. The loop then ends early.
        int count = mEvents.Count;
        for (int i = 0; i < count && mEvents.TryDequeue(out AoiMsgStruct entry); i++)
        {
            entry.waitCount++;
            ApplyOrEnqueue(entry);
        }
    }

    public void Clear()
    {
        while (mEvents.Count > 0)
            DropOldest();
        mIsActionWaiting = false;
    }

    private void DropOldest()
    {
        AoiMsgStruct oldest = mEvents.Dequeue();
        oldest.data!.DestroyObj();
    }

    /// <summary>Applies an event if that is possible now. Otherwise the event waits, or is dropped after the timeout.</summary>
    private void ApplyOrEnqueue(in AoiMsgStruct entry)
    {
        bool isAction = IsAction((AOIType)entry.type, entry.data!);
        if (CanApply(entry, isAction))
            reader.ParseMsg(entry.type, entry.data!, id, scene.GetEntityData(id));
        else if (entry.waitCount < PACK_TIME_OUT)
        {
            mEvents.Enqueue(entry);
            if (isAction)
                mIsActionWaiting = true;
            return;
        }
        entry.data!.DestroyObj();
    }

    private bool CanApply(in AoiMsgStruct entry, bool isAction)
    {
        var type = (AOIType)entry.type;
        if (type == AOIType.EntityDel)
            return true;
        if (type == AOIType.EntityAdd)
            return !scene.IsEntityExist(id);
        // Actions are applied in their order, so this one must wait behind the others.
        if (isAction && mIsActionWaiting)
            return false;
        ISceneEntity? entity = CurrentEntity;
        // If the entity doesn't exist yet, a move sets the position at which it will appear.
        if (entity is null)
            return type == AOIType.EntityMove && !scene.IsEntityExist(id);
        // An action waits until the entity has started the previous one, but no longer than PACK_TIME_OUT frames.
        return !isAction || !entity.HasPendingAction || entry.waitCount == PACK_TIME_OUT;
    }

    /// <summary>
    /// Returns whether the event is an action: a movement, a skill, a teleport, or a buff, which may stop the entity.
    /// All other events set properties, of which only the last value counts.
    /// </summary>
    private static bool IsAction(AOIType type, SpObject record) => type switch
    {
        AOIType.EntityMove or AOIType.EntityRoll or AOIType.EntityFly or AOIType.EntitySkillNew or AOIType.TransmitPosition or
            AOIType.BuffAdd or AOIType.BuffRemove or AOIType.BuffUpdate => true,
        // The start of an activity is an action, too. But actions wait for earlier ones, and a change of health must not wait.
        AOIType.EntityInfoChanged => record["extraAttr"] is { } attributes && attributes[PropDefine.hp] is null &&
            Array.Exists(PropDefine.activities, activity => attributes[activity] is not null),
        _ => false,
    };
}
