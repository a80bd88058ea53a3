using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// Receives the server's events for this player only: changes of the hero, changes of the scene, and damage around the
/// hero. Types that the client doesn't handle itself go to the scripts.
/// </summary>
public sealed partial class PushMgr : BaseMgr
{
    /// <summary>The maximum number of events that are handled in a frame.</summary>
    private const int MAX_FRAME_PACK = 200;
    private const string PROTOCOL = "pushEvent";

    /// <summary>
    /// The types of events. The server defines their numbers. Each type has a record with the same name in the schemas.
    /// </summary>
    public enum PushType
    {
        EntityDrawBox = 101,
        EntityDrawLine = 102,
        PropsSync = 103,
        EntityAttr = 104,
        PushChangeScene = 105,
        KickOut = 107,
        PositionRevise = 119,
        EntityDamage = 122,
        PushDeputyInfo = 136,
        AddFightBack = 141,
        DecFightBack = 142,
        FeatureUpdate = 143,
        SendAttackDamage = 144,
        AddBeFightBack = 145,
        DecBeFightBack = 146,
        TestPushData = 147,
    }

    private readonly SceneManager mScene;
    private readonly Dictionary<PushType, Action<SpObject>> mHandlers;
    private readonly Queue<PushMsgStruct> mMsgCaches = [];

    public PushMgr(SceneManager scene) : base(scene, nameof(PushMgr))
    {
        mScene = scene;
        mHandlers = new()
        {
            // The client knows these types, but ignores them.
            [PushType.EntityDrawBox] = _ => { },
            [PushType.EntityDrawLine] = _ => { },
            [PushType.PropsSync] = OnHeroExtraProp,
            [PushType.EntityAttr] = OnFightProp,
            [PushType.PushChangeScene] = OnChangeScene,
            [PushType.KickOut] = OnKickOut,
            [PushType.PositionRevise] = OnHeroPositionRevise,
            [PushType.EntityDamage] = OnEntityDamage,
            [PushType.PushDeputyInfo] = OnPushDeputyEntity,
            [PushType.AddFightBack] = OnHeroAddFightBack,
            [PushType.DecFightBack] = OnHeroRemoveFightBack,
            [PushType.FeatureUpdate] = OnFeatureUpdate,
            [PushType.SendAttackDamage] = OnTestLogAttackInfo,
            [PushType.AddBeFightBack] = OnHeroAddBeFightBack,
            [PushType.DecBeFightBack] = OnHeroRemoveBeFightBack,
            [PushType.TestPushData] = OnTestPushData,
        };
    }

    public int GetCacheCount() => mMsgCaches.Count;

    public override void OnInit() => ProtoHelper.RegProto(PROTOCOL, PushEvent, new PushEventProtoParser());

    public override void OnLoop()
    {
        DispatchMsg();
        HandlerDamagePack();
    }

    public override void OnBefore() => Clear(allClear: false);
    public override void OnUninit() => Clear(allClear: true);

    /// <summary>Removes waiting events, and hits that are still to be shown.</summary>
    /// <param name="allClear">
    /// True to remove all waiting events. False to remove only those that are useless in the next scene.
    /// </param>
    public void Clear(bool allClear)
    {
        mDamageList.Clear();
        // Take each event out of the queue once, and put those back that are kept.
        int count = mMsgCaches.Count;
        for (int i = 0; i < count; i++)
        {
            PushMsgStruct entry = mMsgCaches.Dequeue();
            // A correction of the hero's position is useless in the next scene.
            bool isNeeded = !allClear && entry.type != (int)PushType.PositionRevise;
            if (isNeeded)
                mMsgCaches.Enqueue(entry);
        }
    }

    /// <summary>Adds the events of a message to the queue.</summary>
    public void PushEvent(KxProto proto)
    {
        if (!proto.IsSuccess())
            return;
        foreach (PushMsgStruct entry in ((PushEventProto)proto).pushMsgs)
        {
            if (string.IsNullOrWhiteSpace(entry.msg))
                LogHelper.Info("add push msg error. ");
            else
                mMsgCaches.Enqueue(entry);
        }
    }

    /// <summary>
    /// Handles the waiting events. Removes each event from the queue before it is handled, because an event may end the
    /// session, which clears the queue.
    /// </summary>
    public void DispatchMsg()
    {
        int count = Math.Min(mMsgCaches.Count, MAX_FRAME_PACK);
        for (int i = 0; i < count && mMsgCaches.TryDequeue(out PushMsgStruct entry); i++)
        {
            if (mHandlers.ContainsKey((PushType)entry.type))
                ParseMsg(entry.type, entry.msg!);
            else if (GlobalContext.luaManager != null)
                GlobalContext.luaManager.DoPush(entry.type, entry.msg!);
        }
    }

    /// <summary>
    /// Handles a waiting <see cref="PushType.KickOut"/> after the connection is lost. That event tells why the server
    /// has closed the connection. It may still be waiting, because no events are handled while a scene is loaded.
    /// </summary>
    public void ProcessPendingKickOut()
    {
        // Messages that arrive while a scene is loaded haven't reached the queue yet.
        IEnumerable<PushMsgStruct> heldBack = GlobalContext.protoManager.GetHeldBackEvents(PROTOCOL)
            .SelectMany(batch => EventReader.Read(batch, "push"))
            .Select(entry => new PushMsgStruct(entry.Type, entry.Msg));
        PushMsgStruct kickOut = mMsgCaches.Concat(heldBack).FirstOrDefault(entry => entry.type == (int)PushType.KickOut);
        // FirstOrDefault returns an event without a text if there is no such event.
        if (kickOut.msg is null)
            return;
        // This event ends the session, so the others are useless.
        mMsgCaches.Clear();
        ParseMsg(kickOut.type, kickOut.msg);
    }

    public void ParseMsg(int type, string msg)
    {
        var kind = (PushType)type;
        if (ProtoHelper.DecodeMsg(msg, kind.ToString()) is not { } record)
            return;
        try
        {
            mHandlers[kind](record);
        }
        catch (Exception e)
        {
            EventReader.LogError($"PushMgr: parse type error {kind}", e);
        }
        finally
        {
            record.DestroyObj();
        }
    }
}
