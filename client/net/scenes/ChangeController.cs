using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Talks with the server about a change of scene: may we, who are we there (the first time only), we have arrived. The
/// scene loads between the second and the third.
/// </summary>
public sealed class ChangeController : FlowController
{
    /// <summary>Seconds that a reply may take. The player sees nothing but a picture meanwhile.</summary>
    public const int PATIENCE = 15;

    private const int TRY = 0;
    private const int FETCH_PLAYER = 1;
    private const int ARRIVE = 2;
    private const int UNREADABLE = 20;

    /// <summary>Where to; then where the server has let us.</summary>
    public int sceneId;
    public Vector3 scenePos;
    public long dungeonId;
    /// <summary>Why the server refused, or 0.</summary>
    public int errorCode;

    private Dictionary<string, object?> mExtraDic = [];

    /// <summary>The kind of change, as the server knows it.</summary>
    public int type { get; set; }

    /// <summary>The server has placed the hero in the new scene.</summary>
    public bool isSceneEntered { get; private set; }

    /// <summary>Paused until the scene has loaded.</summary>
    public bool waitingForComplete { get; private set; }

    protected override int Patience => PATIENCE;

    private static FlowManager Flow => GlobalContext.flowManager;
    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    public override void DoProto()
    {
        ProtoHelper.RegProto("tryScene", OnTryScene);
        ProtoHelper.RegProto("enterComplete", OnEnterComplete);
        ProtoHelper.RegProto("getPlayerInfo", OnGetPlayerInfo);
    }

    public override void DoReset()
    {
        base.DoReset();
        isSceneEntered = false;
        waitingForComplete = false;
        errorCode = 0;
    }

    public void WaitForComplete()
    {
        isSceneEntered = true;
        waitingForComplete = true;
        isPaused = true;
    }

    public override void DoLoop()
    {
        if (IsWaiting() || mCompleted)
            return;
        mLastTime = Time.RealNow;
        switch (mStep)
        {
            case TRY when sceneId <= 0:
                LogHelper.Info("map id error.");
                mCompleted = true;
                ConnectHelper.ShowNetworkError();
                break;
            case TRY:
                mSending = true;
                ProtoHelper.SendTryScene(sceneId, type, scenePos, dungeonId);
                break;
            case FETCH_PLAYER when Flow.isFirstChangeScene:
                mSending = true;
                ProtoHelper.GetPlayerInfo();
                break;
            case FETCH_PLAYER:
                if (Flow.isRunning)
                    WaitForComplete();
                GoToStep(ARRIVE);
                break;
            case ARRIVE:
                mSending = true;
                ProtoHelper.EnterCompelte();
                break;
            case REFUSED:
                errorCode = mProtoData?.retCode ?? 0;
                LogHelper.Warning($"change scene error:{errorCode}");
                mCompleted = true;
                break;
            case UNREADABLE:
                LogHelper.Error("enter scene error, parse data error");
                mCompleted = true;
                break;
        }
    }

    /// <summary>Where the hero is now, the server alone knows.</summary>
    protected override void OnTimeout() => GlobalContext.networkManager.GiveUp();

    private void OnTryScene(KxProto proto)
    {
        bool isEntered = Accept("tryScene", proto) && TryRead(EnterScene, proto);
        if (isEntered)
        {
            // What the server says from now on is meant for the new scene.
            GlobalContext.protoManager.specialPaused = true;
            GoToNext();
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneEnd, sceneId, isEntered);
        GlobalContext.platformManager.PostLogin();
        // The server has moved the hero, and nobody here knows where to.
        if (!isEntered && proto.IsSuccess())
            ConnectHelper.ShowNetworkError();
    }

    private void EnterScene(SpObject reply)
    {
        PlayerInfo player = Player;
        player.entityId = reply["eid"]!.AsLong();
        player.mapX = ProtoHelper.ToFloat(reply["mapx"]!);
        player.mapY = ProtoHelper.ToFloat(reply["mapy"]!);
        player.mapZ = ProtoHelper.ToFloat(reply["mapz"]!);
        player.mapId = reply["sceneId"]!.AsInt();
        player.dungeonId = reply["dungeonId"]!.AsLong();
        UpdateProps(reply["extraAttr"]);

        isSceneEntered = true;
        sceneId = player.mapId;
        dungeonId = player.dungeonId;
        ConnectHelper.connectParams.sceneId = sceneId;
    }

    private void OnEnterComplete(KxProto proto)
    {
        LogHelper.Info("recv proto name:enterComplete");
        mSending = false;
        mCompleted = true;
        Flow.ChangeComplete();
    }

    private void OnGetPlayerInfo(KxProto proto)
    {
        if (!Accept("getPlayerInfo", proto) || !TryRead(ReadPlayer, proto))
        {
            // Without the player's data nobody arrives, and without that the server's events would wait for ever.
            ConnectHelper.ShowNetworkError();
            return;
        }

        if (Flow.isRunning)
            WaitForComplete();
        GoToNext();
    }

    private void ReadPlayer(SpObject reply)
    {
        Player.features = ProtoHelper.ToIntArray(reply["features"]);
        Player.magicalList = ProtoHelper.ToIntArray(reply["magicalList"]);
        UpdateProps(reply["extraAttr"]);
        UpdateProps(reply["fightAttr"]);
        if (reply["timestamp"] is not { } time)
            return;
        Player.timestamp = time.AsLong();
        GlobalContext.protoManager.serverTime = Player.timestamp;
    }

    private void UpdateProps(SpObject? attributes)
    {
        if (attributes?.AsTable() is not { } table)
            return;
        ProtoHelper.Convert2PropDic(table, ref mExtraDic);
        Player.UpdateProps(mExtraDic);
    }

    /// <summary>A reply that can't be read ends the change; asked again, the server would only repeat it.</summary>
    private bool TryRead(Action<SpObject> read, KxProto proto)
    {
        try
        {
            read(proto.originObj!);
            return true;
        }
        catch (Exception e)
        {
            LogHelper.Error(e.Message);
            GoToStep(UNREADABLE);
            return false;
        }
    }
}
