using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// What the server tells of everybody around the hero. Its events wait in one queue. When its turn comes, each is read and put into the
/// <see cref="Inbox"/> of whom it is about, who hears it as soon as he can: it changes his data.
/// </summary>
public sealed partial class AoiMgr : BaseMgr
{
    /// <summary>Events that are read in a frame. Those that only wait cost next to nothing.</summary>
    private const int MAX_FRAME_PACK = 250;

    /// <summary>The numbers are the server's; each type has a record of its name in the schemas.</summary>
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
        /// <summary>Somebody wears something else.</summary>
        ChangeEffectList = 19,
    }

    private static readonly Dictionary<int, string> mAoiTypeNames =
        Enum.GetValues<AOIType>().ToDictionary(type => (int)type, type => type.ToString());

    private readonly SceneManager mScene;
    private readonly Dictionary<AOIType, Action<SpObject, EntityData>> mHandlers;
    /// <summary>What nobody has read yet.</summary>
    private readonly Queue<AoiMsgStruct> mMsgCaches = [];
    private readonly Dictionary<long, Inbox> mInboxes = [];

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

    /// <summary>Whether the next <see cref="Clear"/> takes the queue too. That goes for one time only.</summary>
    public bool isNeedClearMsg { get; set; } = true;

    /// <summary>What waits in an inbox costs next to nothing, however much it is.</summary>
    public int GetUnreadCount() => mMsgCaches.Count;
    public int GetCacheCount() => mMsgCaches.Count + mInboxes.Values.Sum(inbox => inbox.Count);

    public override void OnInit() => ProtoHelper.RegProto("aoiEvent", AoiEvent, new AOIEventProtoParser());

    public override void OnLoop() => DispatchMsg();
    public override void OnBefore() => Clear();
    public override void OnUninit() => Clear();

    public void Clear()
    {
        if (isNeedClearMsg)
        {
            mMsgCaches.Clear();
            foreach (Inbox inbox in mInboxes.Values)
                inbox.Clear();
            mInboxes.Clear();
        }
        isNeedClearMsg = true;
        SpCache.Instance.DoClean();
    }

    /// <summary>A batch has come.</summary>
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
    /// What waited longer comes first, then one new word after the other, whomever it is about: who gets on behind a friend has to
    /// know so before the friend is told to take him along.
    /// </summary>
    public void DispatchMsg()
    {
        // Whoever hears the last word of the session has this emptied, which doesn't disturb the loop.
        foreach ((long id, Inbox inbox) in mInboxes)
        {
            inbox.TellAgain();
            if (inbox.Count == 0 && !mScene.IsEntityExist(id))
                mInboxes.Remove(id);
        }
        for (int i = 0; i < MAX_FRAME_PACK && mMsgCaches.TryDequeue(out AoiMsgStruct entry); i++)
        {
            if (ReadId(ref entry) is > 0 and var id)
                GetInbox(id).Add(entry);
            else
                entry.data?.DestroyObj();
        }
    }

    private Inbox GetInbox(long id) => mInboxes.GetValueOrDefault(id) ?? (mInboxes[id] = new(this, mScene, id));

    /// <returns>Whom the event is about; 0 when it can't be read.</returns>
    private static long ReadId(ref AoiMsgStruct entry)
    {
        if (entry.data is null && !string.IsNullOrEmpty(entry.msg) &&
            mAoiTypeNames.TryGetValue(entry.type, out string? name))
            entry.data = ProtoHelper.DecodeMsg(entry.msg, name);
        if (entry.data?["eid"] is not { } eid)
        {
            LogHelper.Warning("aoi msg error: type = " + entry.type);
            return 0;
        }
        // The rest of the numbers are the client's own.
        if (eid.AsLong() is > 0 and < KxData.FIRST_LOCAL_ID and var id)
            return id;
        LogHelper.Warning("aoi entity id error: type = " + entry.type);
        return 0;
    }
}
