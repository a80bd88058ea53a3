using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Exchanges the requests of a scene change with the server. The first request asks for the change. The second asks for
/// the player's data, but only after a login. Then the scene loads, and the last request reports that the hero has
/// arrived.
/// </summary>
public sealed class ChangeController : FlowController
{
    /// <summary>Seconds that a reply may take. The player sees only an image meanwhile.</summary>
    public const int REPLY_TIMEOUT = 15;

    private const int REQUEST_CHANGE = 0;
    private const int FETCH_PLAYER = 1;
    private const int REPORT_ARRIVAL = 2;
    private const int UNREADABLE_REPLY = 20;

    /// <summary>The ID of the scene that was requested, and later of the scene that the server has chosen.</summary>
    public int sceneId;
    public Vector3 scenePos;
    public long dungeonId;
    /// <summary>The server's error code if it has refused the change; otherwise 0.</summary>
    public int errorCode;

    private Dictionary<string, object?> mExtraDic = [];

    /// <summary>The kind of scene change, as a number that the server defines.</summary>
    public int type { get; set; }

    /// <summary>True once the server has placed the hero in the new scene.</summary>
    public bool isSceneEntered { get; private set; }

    /// <summary>True while the controller is paused until the scene has loaded.</summary>
    public bool waitingForComplete { get; private set; }

    protected override int ReplyTimeout => REPLY_TIMEOUT;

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

    /// <summary>Pauses the controller. The flow manager resumes it when the scene has loaded.</summary>
    public void WaitForComplete()
    {
        isSceneEntered = true;
        waitingForComplete = true;
        isPaused = true;
    }

    public override void DoLoop()
    {
        bool isWaiting = HandleTimeoutAndCheckIfWaiting();
        if (isWaiting || mCompleted)
            return;

        mLastTime = Time.RealNow;
        switch (mStep)
        {
            case REQUEST_CHANGE when sceneId <= 0:
                LogHelper.Info("map id error.");
                mCompleted = true;
                ConnectHelper.ShowNetworkError();
                break;
            case REQUEST_CHANGE:
                mSending = true;
                ProtoHelper.SendTryScene(sceneId, type, scenePos, dungeonId);
                break;
            case FETCH_PLAYER when Flow.isFirstChangeScene:
                mSending = true;
                ProtoHelper.GetPlayerInfo();
                break;
            // The client already has the player's data, unless this is the first change after a login.
            case FETCH_PLAYER:
                // This only pauses the controller. It takes the next step when the scene has loaded.
                if (Flow.isRunning)
                    WaitForComplete();
                GoToStep(REPORT_ARRIVAL);
                break;
            case REPORT_ARRIVAL:
                mSending = true;
                ProtoHelper.EnterCompelte();
                break;
            case REFUSED:
                errorCode = mProtoData?.retCode ?? 0;
                LogHelper.Warning($"change scene error:{errorCode}");
                mCompleted = true;
                break;
            case UNREADABLE_REPLY:
                LogHelper.Error("enter scene error, parse data error");
                mCompleted = true;
                break;
        }
    }

    /// <summary>Gives up the connection, because only the server knows in which scene the hero is now.</summary>
    protected override void OnTimeout() => GlobalContext.networkManager.DropConnection();

    private void OnTryScene(KxProto proto)
    {
        bool isAccepted = AcceptReply("tryScene", proto);
        bool isEntered = isAccepted && TryRead(ReadEnteredScene, proto);
        if (isEntered)
        {
            // From now on the server's events belong to the new scene, so they must wait for it.
            GlobalContext.protoManager.specialPaused = true;
            GoToNext();
        }

        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneEnd, sceneId, isEntered);
        // This reports to the channel that the player has entered the game. Later calls report nothing.
        GlobalContext.platformManager.PostLogin();

        // The server has moved the hero, but the client couldn't read to which scene.
        if (!isEntered && proto.IsSuccess())
            ConnectHelper.ShowNetworkError();
    }

    private void ReadEnteredScene(SpObject reply)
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
        bool isAccepted = AcceptReply("getPlayerInfo", proto);
        bool isRead = isAccepted && TryRead(ReadPlayer, proto);
        if (!isRead)
        {
            // Without this data the hero can't arrive, and the server's events would wait forever.
            ConnectHelper.ShowNetworkError();
            return;
        }

        // This only pauses the controller. It takes the next step when the scene has loaded.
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

        SpObject? time = reply["timestamp"];
        if (time is null)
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

    /// <summary>
    /// Reads a reply. If that fails, the scene change ends, because the server would only send the same reply again.
    /// </summary>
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
            GoToStep(UNREADABLE_REPLY);
            return false;
        }
    }
}
