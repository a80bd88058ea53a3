using System.Globalization;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Requests the account's roles, creates the chosen role if it isn't among them, and logs it in.</summary>
public sealed class LoginController : FlowController
{
    public const int FETCH_ROLES = 0;
    public const int CREATE_ROLE = 1;
    public const int USE_CREATED_ROLE = 2;
    public const int LOGIN_ROLE = 3;
    public const int DONE = 4;
    public const int NO_ROLE = 20;

    private const string NO_PARTY = "无";

    private long mPlayerId;

    private static LoginManager Login => GlobalContext.loginManager;
    private static int ServerId => int.Parse(ConnectHelper.connectParams.serverId, CultureInfo.InvariantCulture);

    public override void DoInit()
    {
        base.DoInit();
        mPlayerId = 0;
    }

    public override void DoReset()
    {
        base.DoReset();
        mPlayerId = 0;
    }

    public override void DoProto()
    {
        ProtoHelper.RegProto("getRoles", OnGetRoles, new PlayerlistProtoParser());
        ProtoHelper.RegProto("createPlayer", OnCreatePlayer, new PlayerProtoParser());
        ProtoHelper.RegProto("loginPlayer", OnLoginPlayer);
    }

    public override void DoLoop()
    {
        bool isWaiting = HandleTimeoutAndCheckIfWaiting();
        if (isWaiting || mCompleted)
            return;

        mLastTime = Time.RealNow;
        switch (mStep)
        {
            case FETCH_ROLES:
                mSending = true;
                ProtoHelper.GetRoles(ServerId);
                break;
            case CREATE_ROLE:
                mSending = true;
                ProtoHelper.CreatePlayer(
                    ConnectHelper.connectParams.rolename, ConnectHelper.connectParams.prof, ServerId);
                break;
            case USE_CREATED_ROLE when mProtoData is PlayerProto created:
                mPlayerId = created.player.playerId;
                GoToStep(LOGIN_ROLE);
                break;
            case LOGIN_ROLE:
                LoginRole();
                break;
            case DONE:
                mCompleted = true;
                Login.isLogicLogined = true;
                break;
            case REFUSED:
                ReportRefusal();
                break;
            case NO_ROLE:
                LogHelper.Warning("login error, parse data error");
                mCompleted = true;
                GlobalContext.eventDispatcher.Execute(KxEventType.OnEnterGameError, 0);
                break;
        }
    }

    protected override void OnTimeout() => GlobalContext.appMgr.Relogin(bReset: false);

    private void LoginRole()
    {
        PlayerInfo player = Login.playerInfo;
        player.Clear();
        int index = Login.playerList.FindIndex(role => role.name == ConnectHelper.connectParams.rolename);
        if (index >= 0)
        {
            PlayerBrief role = Login.playerList[index];
            player.playerId = role.playerId;
            player.name = role.name;
            player.prof = role.prof;
            player.level = role.level;
            player.mapId = role.sceneId;
            player.registTime = role.registTime;
            mPlayerId = role.playerId;
        }

        // The step USE_CREATED_ROLE has already set this ID if the role is new.
        if (mPlayerId <= 0)
        {
            GoToStep(NO_ROLE);
            return;
        }

        mSending = true;
        ProtoHelper.LoginPlayer(mPlayerId);
    }

    private void ReportRefusal()
    {
        mCompleted = true;
        int code = mProtoData?.retCode ?? 0;
        if (mProtoData is not null)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnConnectInfo, code);
            LogHelper.Warning($"login error, code: {code}");
        }

        GlobalContext.eventDispatcher.Execute(KxEventType.OnEnterGameError, code);
    }

    private void OnGetRoles(KxProto proto)
    {
        bool isAccepted = AcceptReply("getRoles", proto);
        if (!isAccepted)
            return;
        Login.isRolesFetched = true;
        Login.playerList.AddRange(((PlayerlistProto)proto).players);
        // Wait until the player has chosen a role.
        isPaused = true;
    }

    private void OnCreatePlayer(KxProto proto)
    {
        bool isAccepted = AcceptReply("createPlayer", proto);
        if (!isAccepted)
            return;
        PlayerBrief role = ((PlayerProto)proto).player;
        // The next step reads the role from here. AcceptReply has only stored the result code.
        mProtoData = new PlayerProto { player = role };
        Login.playerList.Add(role);
        // Store the name from the server, because the server may have changed it. The role is found by this name from
        // now on, also after a reconnect.
        ConnectHelper.connectParams.rolename = role.name ?? ConnectHelper.connectParams.rolename;
        // Set the next step before the report to the channel, because the role exists even if the report fails.
        GoToStep(USE_CREATED_ROLE);
        GlobalContext.platformManager.SubmitGameData(U8ExtraGameData.TYPE_CREATE_ROLE, role.playerId, role.prof,
            role.name, role.level, role.registTime, ConfigHelper.GetProfSex(role.prof), NO_PARTY,
            vip: 0, diamonds: 0, extra: null);
    }

    private void OnLoginPlayer(KxProto proto)
    {
        bool isAccepted = AcceptReply("loginPlayer", proto);
        if (isAccepted)
            GoToStep(DONE);
    }
}
