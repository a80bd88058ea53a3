using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// What the server tells of everybody around the hero. Its events wait in one queue; each is read when its turn comes,
/// and changes the data of whom it is about.
/// </summary>
public sealed partial class AoiMgr : BaseMgr
{
    /// <summary>Events that are read or carried out in a frame. Those that only wait cost next to nothing.</summary>
    private const int MAX_FRAME_PACK = 250;

    /// <summary>Turns that an event may let pass before nobody waits for it any longer.</summary>
    private const int PACK_TIME_OUT = 1000;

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
    /// <summary>The oldest first.</summary>
    private readonly List<AoiMsgStruct> mMsgCaches = [];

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

    public int GetCacheCount() => mMsgCaches.Count;

    public override void OnInit()
    {
        ProtoHelper.RegProto("aoiEvent", AoiEvent, new AOIEventProtoParser());
        ListenToComings();
    }

    public override void OnLoop() => DispatchMsg();
    public override void OnBefore() => Clear();
    public override void OnUninit() => Clear();

    public void Clear()
    {
        if (isNeedClearMsg)
            mMsgCaches.Clear();
        isNeedClearMsg = true;
        mComing.Clear();
        mLeaving.Clear();
        mGone.Clear();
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
                mMsgCaches.Add(entry);
        }
    }

    /// <summary>Events that have to wait keep their place, and hold up nobody else's.</summary>
    public void DispatchMsg()
    {
        mWaiting.Clear();
        mBeginning.Clear();
        mPlacedLater.Clear();
        int count = mMsgCaches.Count;
        // What an event brings about may end the session, which empties the queue.
        for (int i = 0, work = 0; i < count && i < mMsgCaches.Count && work < MAX_FRAME_PACK; i++)
        {
            AoiMsgStruct entry = mMsgCaches[i];
            bool isNew = entry.data is null;
            long id = ReadId(ref entry);
            EntityData? data = mScene.GetEntityData(id);
            Turn turn = id == 0 ? Turn.Never : GetTurn((AOIType)entry.type, id, data, entry);
            if (turn == Turn.Now && EndsEarlier((AOIType)entry.type, id))
                ForgetEarlier(id, i);
            entry.bClear = turn != Turn.Later || ++entry.waitCount > PACK_TIME_OUT;
            mMsgCaches[i] = entry;
            if (isNew || turn == Turn.Now)
                work++;
            if (turn == Turn.Now)
                ParseMsg(entry.type, entry.data!, id, data);
            if (entry.bClear)
                entry.data?.DestroyObj();
        }
        mMsgCaches.RemoveAll(static entry => entry.bClear);
    }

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
