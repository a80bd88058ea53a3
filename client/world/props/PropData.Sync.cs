using Engine;

namespace Kestrun.Data;

/// <content>Sends changes to the scripts, and requests current properties from the server.</content>
public sealed partial class PropData
{
    /// <summary>Properties from the server are outdated after this many seconds.</summary>
    public const int UPDATE_TIME = 300;

    /// <summary>The minimum time between two requests for properties, in seconds.</summary>
    public const int REQ_TIME = 5;

    private readonly List<KxKeyValue> mAysnList = [];
    private KxKeyValue? mID;
    private PropNotifyType mNotifyType;
    private bool mIsUseLocal;
    /// <summary>True if the server hasn't sent the properties yet, or has reported that they have changed.</summary>
    private bool mIsTimeOut = true;
    /// <summary>True if the effect of a buff is waiting for current properties.</summary>
    private bool mBuffCheck;
    private PendingChanges mPending = new(delay: 0.2);
    private double mUpdateTime;
    private double mReqTime;

    public void SetNotifyType(PropNotifyType type) => mNotifyType = type;

    /// <summary>Sets whether the client relies on its own values and never requests these properties from the server.</summary>
    public void SetUseLocal(bool state) => mIsUseLocal = state;

    /// <summary>Records that the scripts need the latest changes.</summary>
    public void SetAsyn() => mPending.MarkPending();

    /// <summary>
    /// Returns true if the scripts need the latest changes now. After that it returns false until a property changes
    /// again.
    /// </summary>
    public bool IsNeedAsyn() => mPending.TryConsume();

    /// <summary>Prepares the value of a property for the scripts.</summary>
    /// <returns>False if the property hasn't changed since the scripts received it.</returns>
    public bool GenAysnData(PropBaseData? prop)
    {
        if (prop is not { isNeedAysn: true })
            return false;
        prop.aysnData ??= new KxKeyValue(prop.name, null);
        prop.aysnData.value = prop.totalValue;
        prop.isNeedAysn = false;
        return true;
    }

    /// <summary>
    /// Returns the changed properties for the scripts, followed by the ID. The list belongs to this node and is reused.
    /// </summary>
    public List<KxKeyValue> GenAysnList()
    {
        mAysnList.Clear();
        if (mNotifyType == PropNotifyType.ALL)
        {
            for (int i = 0; i < childs.Count; i++)
                AddIfChanged(childs[i] as PropBaseData);
        }
        else if (parent is EntityData entity && EntityUtil.GetPropNotifyDic(entity.coreData.etype) is { } names)
        {
            foreach (string name in names)
                AddIfChanged(GetProp(name));
        }
        if (mAysnList.Count > 0)
            mAysnList.Add(mID ??= new KxKeyValue(KxListValue.ID_DEFINE, id));
        return mAysnList;
    }

    /// <summary>
    /// Applies current properties from the server, and executes the effects of buffs that were waiting for them.
    /// </summary>
    public void UpdateFightProps(Dictionary<string, object?>? props)
    {
        if (props is null)
            return;
        Parse(props);
        mUpdateTime = Time.ExactNow;
        mIsTimeOut = false;
        HandleBuffCalc();
    }

    /// <summary>Returns whether the properties are outdated, so that they must be requested from the server.</summary>
    public bool IsNeedReq() => !mIsUseLocal && (mIsTimeOut || Time.ExactNow - mUpdateTime > UPDATE_TIME);
    /// <summary>Returns whether the last request was long enough ago.</summary>
    public bool CanReq() => Time.ExactNow - mReqTime > REQ_TIME;
    public void SetReqTime() => mReqTime = Time.ExactNow;

    /// <summary>Requests the properties from the server if they are outdated.</summary>
    public void ReqData()
    {
        if (!IsNeedReq() || !CanReq())
            return;
        ProtoHelper.QueryPlayerData(id);
        SetReqTime();
    }

    /// <summary>
    /// Sets whether the properties are outdated. Outdated properties are requested from the server when they are
    /// needed.
    /// </summary>
    public void SetTimeOut(bool state)
    {
        mIsTimeOut = state;
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"aoi {id} prop is change ");
    }

    /// <summary>Requests current properties for a buff that needs them.</summary>
    public void AddBuffCalc()
    {
        mBuffCheck = true;
        ReqData();
    }

    /// <summary>Executes the effects of buffs that were waiting for current properties.</summary>
    public void HandleBuffCalc()
    {
        if (mBuffCheck && parent is FightData fighter)
            fighter.buffData.DelayExcute();
        mBuffCheck = false;
    }

    /// <summary>Adds a property to the list for the scripts if it has changed.</summary>
    private void AddIfChanged(PropBaseData? prop)
    {
        // During a transformation, the entity uses another set of properties. Scripts then get the health from that set.
        bool isInactive = parent is EntityData entity && entity.mCurProp != this;
        bool isHealth = prop?.name is PropDefine.hp or PropDefine.hpMax;
        if (isInactive && isHealth)
            return;
        bool hasChanged = GenAysnData(prop);
        if (hasChanged)
            mAysnList.Add(prop!.aysnData!);
    }
}
