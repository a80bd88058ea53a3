using Engine;

namespace Kestrun.Data;

/// <content>What the scripts get of it, and when the server is asked for fresh figures.</content>
public sealed partial class PropData
{
    /// <summary>Seconds for which a fighter's figures stay fresh.</summary>
    public const int UPDATE_TIME = 300;

    /// <summary>Seconds between two questions.</summary>
    public const int REQ_TIME = 5;

    private readonly List<KxKeyValue> mAysnList = [];
    private KxKeyValue? mID;
    private PropNotifyType mNotifyType;
    private bool mIsUseLocal;
    private bool mIsTimeOut = true;
    private bool mBuffCheck;
    private PendingChanges mPending = new(0.2);
    private double mUpdateTime;
    private double mReqTime;

    public void SetNotifyType(PropNotifyType type) => mNotifyType = type;

    /// <summary>The server has no say in these: never ask it.</summary>
    public void SetUseLocal(bool state) => mIsUseLocal = state;

    public void SetAsyn() => mPending.Add();

    /// <summary>True once after a burst of changes.</summary>
    public bool IsNeedAsyn() => mPending.TakeDue();

    /// <summary>Brings the property's record up to date, if it has changed since the scripts got it.</summary>
    public bool GenAysnData(PropBaseData? prop)
    {
        if (prop is not { isNeedAysn: true })
            return false;
        prop.aysnData ??= new KxKeyValue(prop.name, null);
        prop.aysnData.value = prop.totalValue;
        prop.isNeedAysn = false;
        return true;
    }

    /// <summary>The changed properties for the scripts, and behind them the id. The list is the set's own.</summary>
    public List<KxKeyValue> GenAysnList()
    {
        mAysnList.Clear();
        if (mNotifyType == PropNotifyType.ALL)
        {
            for (int i = 0; i < childs.Count; i++)
                AddChanged(childs[i] as PropBaseData);
        }
        else if (parent is EntityData entity && EntityUtil.GetPropNotifyDic(entity.coreData.etype) is { } names)
        {
            foreach (string name in names)
                AddChanged(GetProp(name));
        }
        if (mAysnList.Count > 0)
            mAysnList.Add(mID ??= new KxKeyValue(KxListValue.ID_DEFINE, id));
        return mAysnList;
    }

    /// <summary>Fresh figures from the server.</summary>
    public void UpdateFightProps(Dictionary<string, object?>? props)
    {
        if (props is null)
            return;
        Parse(props);
        mUpdateTime = Time.ExactNow;
        mIsTimeOut = false;
        HandleBuffCalc();
    }

    public bool IsNeedReq() => !mIsUseLocal && (mIsTimeOut || Time.ExactNow - mUpdateTime > UPDATE_TIME);
    public bool CanReq() => Time.ExactNow - mReqTime > REQ_TIME;
    public void SetReqTime() => mReqTime = Time.ExactNow;

    public void ReqData()
    {
        if (!IsNeedReq() || !CanReq())
            return;
        ProtoHelper.QueryPlayerData(id);
        SetReqTime();
    }

    public void SetTimeOut(bool state)
    {
        mIsTimeOut = state;
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"aoi {id} prop is change ");
    }

    /// <summary>A buff waits for fresh figures.</summary>
    public void AddBuffCalc()
    {
        mBuffCheck = true;
        ReqData();
    }

    public void HandleBuffCalc()
    {
        if (mBuffCheck && parent is FightData fighter)
            fighter.buffData.DelayExcute();
        mBuffCheck = false;
    }

    /// <summary>Of somebody's life only that set tells which counts at the moment. When the other one does, it tells of it anew.</summary>
    private void AddChanged(PropBaseData? prop)
    {
        bool isIdle = parent is EntityData entity && entity.mCurProp != this;
        if (!(isIdle && prop?.name is PropDefine.hp or PropDefine.hpMax) && GenAysnData(prop))
            mAysnList.Add(prop!.aysnData!);
    }
}
