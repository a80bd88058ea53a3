namespace Kestrun.Data;

/// <content>
/// Whose turn it is. Entities come and go some time after their events, so an event may have to wait for its own: a
/// blow for whoever was announced, an announcement until the one before has left. What is said of an entity counts in
/// the order in which it was said.
/// </content>
public sealed partial class AoiMgr
{
    private const int MOST_NOTED = 10_000;

    /// <summary>What says where somebody is, so that an end of his way that comes after it counts after it.</summary>
    private static readonly AOIType[] mPlacing =
        [AOIType.EntityAdd, AOIType.EntityRoll, AOIType.EntitySkillNew, AOIType.TransmitPosition, AOIType.EntityFly];

    /// <summary>What holds somebody, or takes him elsewhere. All else counts at once, whatever he does.</summary>
    private static readonly AOIType[] mOrders =
    [
        AOIType.EntityMove, AOIType.EntityRoll, AOIType.EntitySkillNew, AOIType.EntityFly, AOIType.TransmitPosition,
        AOIType.BuffAdd, AOIType.BuffRemove, AOIType.BuffUpdate, AOIType.EntityInfoChanged,
    ];

    /// <summary>Turns after which whoever still hasn't begun hears of the next thing all the same.</summary>
    private const int LONGEST_BEGINNING = 200;

    private enum Turn { Now, Later, Never }

    /// <summary>Those of whom a word waits that says where they are.</summary>
    private readonly HashSet<long> mPlacedLater = [];

    /// <summary>Those who were announced and don't stand yet. Who of them has no data will never come.</summary>
    private readonly HashSet<long> mComing = [];

    /// <summary>Those who were sent away and still stand.</summary>
    private readonly HashSet<long> mLeaving = [];

    /// <summary>Those who have left. What is still said of one is out of date by the time he comes again.</summary>
    private readonly HashSet<long> mGone = [];

    /// <summary>What waits further ahead in the queue, as of this frame.</summary>
    private readonly HashSet<(AOIType, long)> mWaiting = [];

    /// <summary>Those who stand there and are to begin something else first.</summary>
    private readonly HashSet<long> mBeginning = [];

    private void ListenToComings()
    {
        sceneEvents.Listen(MgrEvent.OnDataBind, id => mComing.Remove(id));
        sceneEvents.Listen(MgrEvent.OnDataUnBind, id =>
        {
            if (mLeaving.Remove(id) && id < KxData.FIRST_LOCAL_ID)
                Note(mGone, id);
        });
        sceneEvents.Listen(MgrEvent.OnUnregEntity, id =>
        {
            if (mScene.IsEntityExist(id))
                mLeaving.Add(id);
        });
    }

    private Turn GetTurn(AOIType type, long id, EntityData? data, in AoiMsgStruct entry)
    {
        if (IsOrder(type, entry.data!) && IsBeginning(id, entry.waitCount))
            return Turn.Later;
        // Another move follows soon, unless he stands there; and that is meant for the one who comes, as all that follows.
        if (type == AOIType.EntityMove)
            return mPlacedLater.Contains(id) && IsEndOfWay(entry.data!) ? Turn.Later
                : data is null ? Turn.Never
                : Turn.Now;
        bool isThere = mScene.IsEntityExist(id);
        Turn turn = type == AOIType.EntityAdd
            ? isThere || mWaiting.Contains((AOIType.EntityDel, id)) ? Turn.Later : Turn.Now
            : isThere ? GetTurnOfPresent(type, id) : GetTurnOfAbsent(type, id, data);
        if (turn != Turn.Later)
            return turn;
        mWaiting.Add((type, id));
        if (IsPlacing(type, entry.data!))
            mPlacedLater.Add(id);
        return turn;
    }

    /// <summary>
    /// What somebody is told to do begins with one of the next steps of his states. Told of more at once he would do it in another
    /// order, and from wherever he is then.
    /// </summary>
    private bool IsBeginning(long id, int turns)
    {
        if (mBeginning.Contains(id))
            return true;
        if (turns >= LONGEST_BEGINNING || mLeaving.Contains(id) ||
            mScene.GetObjectById<ISceneEntity>(id) is not { IsAboutToAct: true })
            return false;
        mBeginning.Add(id);
        return true;
    }

    /// <summary>
    /// Of his figures the last word counts, so none of them waits. Neither does what he is told to do in one breath with his life.
    /// </summary>
    private static bool IsOrder(AOIType type, SpObject record) => Array.IndexOf(mOrders, type) >= 0 &&
        (type != AOIType.EntityInfoChanged || record["extraAttr"] is { } told && told[PropDefine.hp] is null && TellsOfDeed(told));

    private static bool TellsOfDeed(SpObject attributes)
    {
        foreach (string deed in PropDefine.deeds)
            if (attributes[deed] is not null)
                return true;
        return false;
    }

    private static bool IsPlacing(AOIType type, SpObject record) => Array.IndexOf(mPlacing, type) >= 0 ||
        type == AOIType.EntityInfoChanged && record["extraAttr"]?[PropDefine.jumpId] is not null;

    private static bool IsEndOfWay(SpObject move) => move["forwardx"] is not null ||
        Equals(move["curx"]?.Value, move["tarx"]?.Value) && Equals(move["curz"]?.Value, move["tarz"]?.Value);

    /// <summary>What follows an announcement is meant for the one who comes, not for the one who leaves.</summary>
    private Turn GetTurnOfPresent(AOIType type, long id)
    {
        if (!mLeaving.Contains(id))
            return Turn.Now;
        if (mWaiting.Contains((AOIType.EntityAdd, id)))
            return Turn.Later;
        return type == AOIType.EntityDel ? Turn.Never : Turn.Now;
    }

    /// <summary>
    /// Nobody has to leave who isn't even on his way, and who is needn't come first. For all else he may be one whom the client
    /// brings in, as the hero, unless he has just left.
    /// </summary>
    private Turn GetTurnOfAbsent(AOIType type, long id, EntityData? data)
    {
        bool isComing = mComing.Contains(id);
        if (data is null)
            return type == AOIType.EntityDel || isComing || mGone.Contains(id) ? Turn.Never : Turn.Later;
        return type == AOIType.EntityDel && isComing ? Turn.Now : Turn.Later;
    }

    /// <summary>
    /// Who has left before he came has nothing to hear of what was said of him until then. Who is announced once more before he
    /// came hasn't either: the last announcement counts.
    /// </summary>
    private bool EndsEarlier(AOIType type, long id) => type switch
    {
        AOIType.EntityDel => mBeginning.Remove(id) || !mScene.IsEntityExist(id),
        AOIType.EntityAdd => IsComing(id),
        _ => false,
    };

    private void ForgetEarlier(long id, int end)
    {
        bool isThere = mScene.IsEntityExist(id);
        mWaiting.RemoveWhere(waiting => waiting.Item2 == id && !(isThere && waiting.Item1 == AOIType.EntityAdd));
        if (!mWaiting.Contains((AOIType.EntityAdd, id)))
            mPlacedLater.Remove(id);
        for (int i = 0; i < end; i++)
        {
            AoiMsgStruct entry = mMsgCaches[i];
            if (entry.bClear || entry.data?["eid"]?.AsLong() != id || isThere && entry.type == (int)AOIType.EntityAdd)
                continue;
            entry.bClear = true;
            entry.data.DestroyObj();
            mMsgCaches[i] = entry;
        }
    }

    private bool IsComing(long id) => mComing.Contains(id) && mScene.GetEntityData(id) is not null;

    private static void Note(HashSet<long> ids, long id)
    {
        if (ids.Count == MOST_NOTED)
            ids.Clear();
        ids.Add(id);
    }
}
