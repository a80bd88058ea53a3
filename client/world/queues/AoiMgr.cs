using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// Receives the server's events about the entities around the hero. They wait in one queue until they are decoded. Each
/// then goes to the <see cref="EntityEventQueue"/> of its entity, which applies it to the entity's data as soon as possible.
/// </summary>
public sealed partial class AoiMgr : BaseMgr
{
    /// <summary>
    /// The maximum number of events that are decoded in a frame. Decoded events that still wait don't count, because
    /// they take hardly any time.
    /// </summary>
    private const int MAX_FRAME_PACK = 250;

    /// <summary>
    /// The types of events. The server defines their numbers. Each type has a record with the same name in the schemas.
    /// </summary>
    public enum AOIType
    {
        EntityAdd = 1,
        EntityDel = 2,
        EntityMove = 3,
        EntityRoll = 5,
        EntityDie = 6,
        EntityRevive = 7,
        EntityAttrChanged = 8,
        EntityInterest = 9,
        EntitySkillNew = 10,
        BuffAdd = 11,
        BuffRemove = 12,
        BuffUpdate = 13,
        EntityInfoChanged = 14,
        TransmitPosition = 15,
        EntityFly = 16,
        EntityHp = 17,
        TestAoiData = 18,
        /// <summary>The entity wears other items.</summary>
        ChangeEffectList = 19,
    }

    private static readonly Dictionary<int, string> mAoiTypeNames =
        Enum.GetValues<AOIType>().ToDictionary(type => (int)type, type => type.ToString());

    private readonly SceneManager mScene;
    private readonly Dictionary<AOIType, Action<SpObject, EntityData>> mHandlers;
    /// <summary>Events that haven't been decoded yet, oldest first.</summary>
    private readonly Queue<AoiMsgStruct> mMsgCaches = [];
    private readonly Dictionary<long, EntityEventQueue> mEventQueues = [];

    public AoiMgr(SceneManager scene) : base(scene, nameof(AoiMgr))
    {
        mScene = scene;
        mHandlers = new()
        {
            [AOIType.EntityDel] = RemoveEntity,
            [AOIType.EntityMove] = MoveEntity,
            [AOIType.EntityRoll] = Roll,
            [AOIType.EntityDie] = DeadEntity,
            [AOIType.EntityRevive] = OnEntityRevive,
            [AOIType.EntityAttrChanged] = OnEntityAttrChanged,
            [AOIType.EntityInterest] = OnEntityInterest,
            [AOIType.EntitySkillNew] = NewReleaseSkill,
            [AOIType.BuffAdd] = AddBuff,
            [AOIType.BuffRemove] = RemoveBuff,
            [AOIType.BuffUpdate] = UpdateBuff,
            [AOIType.EntityInfoChanged] = OnEntityInfoChanged,
            [AOIType.TransmitPosition] = TransmitPosition,
            [AOIType.EntityFly] = EntityFly,
            [AOIType.EntityHp] = OnEntityHpChange,
            [AOIType.TestAoiData] = OnTestAoiData,
            [AOIType.ChangeEffectList] = OnEffectListChange,
        };
    }

    /// <summary>
    /// True if the next call of <see cref="Clear"/> also removes the waiting events. Each call sets this to true again.
    /// </summary>
    public bool isNeedClearMsg { get; set; } = true;

    /// <summary>
    /// Returns the number of events that still have to be decoded. Decoded events that still wait don't count, because
    /// they take hardly any time.
    /// </summary>
    public int GetUndecodedEventCount() => mMsgCaches.Count;
    /// <summary>Returns the number of all waiting events, including those that are already decoded.</summary>
    public int GetCacheCount() => mMsgCaches.Count + mEventQueues.Values.Sum(queue => queue.Count);

    public override void OnInit() => ProtoHelper.RegProto("aoiEvent", AoiEvent, new AOIEventProtoParser());

    public override void OnLoop() => DispatchMsg();
    public override void OnBefore() => Clear();
    public override void OnUninit() => Clear();

    public void Clear()
    {
        if (isNeedClearMsg)
        {
            mMsgCaches.Clear();
            foreach (EntityEventQueue queue in mEventQueues.Values)
                queue.Clear();
            mEventQueues.Clear();
        }
        // The events are kept only once, for a reconnect.
        isNeedClearMsg = true;
        SpCache.Instance.DoClean();
    }

    /// <summary>Adds the events of a message to the queue.</summary>
    public void AoiEvent(KxProto proto)
    {
        if (!proto.IsSuccess())
            return;
        foreach (AoiMsgStruct entry in ((AOIEventProto)proto).aoiMsgs)
        {
            if (entry.msg is null)
                LogHelper.Info("add aoi msg error. ");
            else
                mMsgCaches.Enqueue(entry);
        }
    }

    /// <summary>
    /// Applies events that have waited. Then applies new events in the order in which the server sent them, because
    /// events can depend on other entities: a passenger has to get on before the driver's entity can take them along.
    /// </summary>
    public void DispatchMsg()
    {
        // An event may end the session, which clears this dictionary. That is safe: a dictionary may lose entries while
        // it is enumerated.
        foreach ((long id, EntityEventQueue queue) in mEventQueues)
        {
            queue.RetryWaitingEvents();
            if (queue.Count == 0 && !mScene.IsEntityExist(id))
                mEventQueues.Remove(id);
        }

        for (int i = 0; i < MAX_FRAME_PACK && mMsgCaches.TryDequeue(out AoiMsgStruct entry); i++)
        {
            long id = DecodeAndGetId(ref entry);
            if (id > 0)
                GetEventQueue(id).Receive(entry);
            else
                entry.data?.DestroyObj();
        }
    }

    private EntityEventQueue GetEventQueue(long id)
    {
        if (!mEventQueues.TryGetValue(id, out EntityEventQueue? queue))
        {
            queue = new(this, mScene, id);
            mEventQueues.Add(id, queue);
        }
        return queue;
    }

    /// <summary>Decodes an event if necessary, and returns the ID of the entity that it is about.</summary>
    /// <returns>The ID, or 0 if the event can't be read.</returns>
    private static long DecodeAndGetId(ref AoiMsgStruct entry)
    {
        bool mustDecode = entry.data is null && !string.IsNullOrEmpty(entry.msg);
        if (mustDecode && mAoiTypeNames.TryGetValue(entry.type, out string? name))
            entry.data = ProtoHelper.DecodeMsg(entry.msg!, name);
        SpObject? eid = entry.data?["eid"];
        if (eid is null)
        {
            LogHelper.Warning("aoi msg error: type = " + entry.type);
            return 0;
        }

        long id = eid.AsLong();
        // IDs from FIRST_LOCAL_ID on belong to entities that the client creates itself.
        if (id is <= 0 or >= KxData.FIRST_LOCAL_ID)
        {
            LogHelper.Warning("aoi entity id error: type = " + entry.type);
            return 0;
        }
        return id;
    }
}
