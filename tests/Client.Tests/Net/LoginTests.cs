using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>The real client logs in to the local servers.</summary>
public sealed class LoginTests : NetTest
{
    private readonly Sessions mSessions = new();
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;
    private readonly Road mLoginRoad;
    private readonly Road mLogicRoad;

    public LoginTests()
    {
        mLoginServer = new LoginServer(mSessions, SIGN);
        mLogicServer = new LogicServer(mSessions);
        mLoginRoad = new Road(mLoginServer.Port);
        mLogicRoad = new Road(mLogicServer.Port);
        ConnectHelper.connectParams = new ConnectParams(
            "127.0.0.1", mLoginRoad.Port, "127.0.0.1", mLogicRoad.Port, "player", "7", "Valley", "Rowan", 2, 999, "0");
    }

    public override void Dispose()
    {
        base.Dispose();
        mLoginRoad.Dispose();
        mLogicRoad.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }

    [Theory]
    [InlineData(Travel.Straight)]
    [InlineData(Travel.Bytes)]
    [InlineData(Travel.Joined)]
    public void A_player_logs_in_creates_a_role_and_plays_however_the_bytes_travel(Travel travel)
    {
        ExpectErrors();
        long start = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
        double begun = Engine.Time.RealNow;
        mLoginRoad.Travel = mLogicRoad.Travel = travel;
        List<object?[]> sessions = Listen(KxEventType.OnLoginServerSuccess);
        EnterLogin();
        Assert.Equal((long)Login.subid, Assert.Single(sessions)[0]);
        Assert.False(Network.IsConnected());

        EnterLogic();
        Assert.Empty(Login.playerList);
        Login.EnterGame();
        Until(() => Login.isLogicLogined && !Login.isRunning, "the role");
        PlayerBrief role = Assert.Single(Login.playerList);
        Assert.Equal(("Rowan", 2, 1, 7), (role.name, role.prof, role.level, role.createSrvId));
        Assert.Equal((role.playerId, "Rowan"), (Login.playerInfo.playerId, Login.playerInfo.name));

        Until(() => Proto.ping > 0, "the server's clock");
        // Since then it runs on by the frames, of which many pass while a busy machine's servers think.
        long end = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), frames = (long)(1000 * (Engine.Time.RealNow - begun));
        Assert.InRange(Proto.serverTimeMilliSeconds, start, end + frames);

        GlobalContext.appMgr.Logout(true);
        Assert.False(Network.IsConnected());
        // Single bytes look like broken frames at first, and are logged as such.
        Assert.All(Errors, error => Assert.StartsWith("decode data too short:", error));
    }

    [Fact]
    public void Whoever_hears_of_the_session_can_open_the_next_connection_at_once()
    {
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnLoginServerSuccess, (long _) => ConnectHelper.ConnectLogic());
        ConnectHelper.ConnectLogin();
        Until(() => Login.isRolesFetched, "the roles");
        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void Scripts_send_requests_and_get_the_replies()
    {
        EnterLogin();
        EnterLogic();
        Lua.LuaMachine scripts = GlobalContext.luaManager.Machine!;
        using Lua.LuaTable globals = scripts.GetGlobals();
        // The clock's request has no fields.
        Assert.True(scripts.Run("""
            replies = 0
            Kestrun.KxLuaCore.onProto = function(session, body)
                replies, rightSession, reply = replies + 1, session == sent, body
            end
            sent = Kestrun.KxLuaCore.SendProto(2, "AA==")
            """));
        Until(() => globals.Get<int>("replies") > 0, "the reply");
        Step(5);
        Assert.Equal((1, true), (globals.Get<int>("replies"), globals.Get<bool>("rightSession")));
        Assert.NotEmpty(Convert.FromBase64String(globals.Get<string>("reply")));
    }

    [Fact]
    public void A_known_role_is_logged_in_again()
    {
        EnterLogin();
        EnterLogic();
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the new role");
        long id = Login.playerInfo.playerId;

        GlobalContext.Reconnect();
        Assert.Empty(Login.playerList);
        EnterLogin();
        EnterLogic();
        Assert.True(Login.HasRole());
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the role");
        Assert.Equal(id, Login.playerInfo.playerId);
        Assert.Single(Login.playerList);
    }

    /// <summary>Who goes on looking for the name that he has chosen finds nobody, and makes another one at each login.</summary>
    [Fact]
    public void A_new_role_has_the_name_that_the_server_gives_it()
    {
        EnterLogin();
        EnterLogic();
        mLogicRoad.Travel = Travel.Never;
        Login.EnterGame();
        SpObject reply = ProtoHelper.GetObj(), role = ProtoHelper.GetObj();
        role.Insert("name", "Rowan Jr");
        foreach (var (member, value) in ((string, int)[])[("id", 70), ("prof", 2), ("level", 1), ("sceneId", 1001), ("createSrvId", 7)])
            role.Insert(member, value);
        reply.Insert("player", role);
        Proto.DoCallbackByName("createPlayer", reply);
        Until(() => Login.playerInfo.playerId == 70, "her record");
        Assert.Equal(("Rowan Jr", 1001), (Login.playerInfo.name, Login.playerInfo.mapId));
        Assert.True(Login.HasRole());
    }

    /// <summary>The login server sends three lines; the logic server accepts, then names the roles.</summary>
    [Fact]
    public void Wherever_the_connection_breaks_the_next_one_succeeds()
    {
        for (int step = 0; step < 3; step++)
        {
            Login.DoClean();
            mLoginRoad.CutAfter = step;
            ConnectHelper.ConnectLogin();
            Until(() => mLoginRoad.Cuts > step && !Network.IsConnected(), $"the end of login {step}");
            Assert.Equal(0, Login.subid);
            EnterLogin();
        }

        for (int step = 0; step < 2; step++)
        {
            mLogicRoad.CutAfter = step;
            Login.isRolesFetched = false;
            ConnectHelper.ConnectLogic();
            Until(() => mLogicRoad.Cuts > step && !Network.IsConnected(), $"the end of connection {step}");
            Assert.False(Login.isRolesFetched);
            EnterLogic();
        }
    }

    [Fact]
    public void A_silent_server_holds_up_neither_frames_nor_the_next_attempt()
    {
        mLoginRoad.Travel = Travel.Never;
        ConnectHelper.ConnectLogin();
        Until(Network.IsConnected, "the connection");
        Step(50);
        Assert.True(Network.IsConnected());
        Assert.Equal(0, Login.subid);
        mLoginRoad.Travel = Travel.Straight;
        EnterLogin();
    }

    [Fact]
    public void A_login_server_that_says_nothing_gives_the_player_back_his_window()
    {
        mLoginRoad.Travel = Travel.Never;
        List<object?[]> told = Listen(KxEventType.OnConnectInfo);
        KxLuaHelper.DoSchemeLoginGame();
        Until(Network.IsConnected, "the connection");
        Step(2, 14);
        Assert.Empty(told);
        Step(3, 2);
        Assert.Equal(0L, Assert.Single(told)[0]);
        Assert.False(Network.IsConnected());

        mLoginRoad.Travel = Travel.Straight;
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Login.isRolesFetched, "the roles at the next try");
    }

    [Fact]
    public void A_logic_server_that_says_nothing_means_another_login()
    {
        mLogicRoad.Travel = Travel.Never;
        bool isAnother = false;
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.LoginOutGame, () =>
        {
            isAnother = true;
            return new ConnectLoginServerSuccessNode();
        });
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.CennectLogicServer) &&
            Network.IsConnected(), "the connection");
        Step(3, 16);
        Assert.True(isAnother);
    }

    /// <summary>As a server does that is full, or being looked after.</summary>
    [Fact]
    public void A_server_that_refuses_to_name_the_roles_leaves_the_player_where_he_can_try_again()
    {
        List<object?[]> told = Listen(KxEventType.OnConnectInfo);
        // Meanwhile the server lets sessions in, and answers nothing.
        mLogicServer.ChangeWorld(_ =>
        {
            KxLuaHelper.DoSchemeLoginGame();
            Until(() => Login.isLogicConnected, "the connection");
            SpObject refusal = ProtoHelper.GetObj();
            refusal.Insert("retcode", 305);
            Proto.DoCallbackByName("getRoles", refusal);
            Until(() => told.Count > 0, "the refusal");
            Step(3);
        });
        Assert.Equal(305L, Assert.Single(told)[0]);
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);

        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Login.isRolesFetched, "the roles at the next try");
    }

    /// <summary>Cables that are pulled out far away cut nothing.</summary>
    [Fact]
    public void A_connection_over_which_nothing_comes_any_more_is_given_up()
    {
        EnterLogin();
        EnterLogic();
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> lost = Listen(KxEventType.OnNetError);
        mLogicRoad.Travel = Travel.Never;
        Step(3, 5);
        Assert.True(Network.IsConnected());
        Step(3, 5);
        Assert.False(Network.IsConnected());
        Assert.Single(lost);
    }

    /// <summary>Not every server knows the question for its clock.</summary>
    [Fact]
    public void A_connection_over_which_anything_comes_is_kept()
    {
        EnterLogin();
        EnterLogic();
        ProtoHelper.RegProto("adjustClock", _ => { });
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the role");
        Proto.StartSpecialProto();
        int heard = 0;
        ProtoHelper.RegProto("aoiEvent", _ => heard++);
        for (int told = 1; told <= 10; told++)
        {
            Step(1, 5);
            mLogicServer.SendToAll(AOIType.EntityMove, move => move.Insert("curx", 25L));
            Until(() => heard >= told, "an event");
        }
        Assert.True(Network.IsConnected());
        Assert.InRange(Proto.delay, 0, 1500);
    }

    [Theory]
    [InlineData(LoginCode.LOGIN_FAIL)]
    [InlineData(LoginCode.FORBID_USER)]
    public void A_refusal_is_kept_as_the_session(int code)
    {
        LoginToken? seen = null;
        mLoginServer.CheckLogin = token =>
        {
            seen = token;
            return code;
        };
        ConnectHelper.ConnectLogin();
        Until(() => Login.subid != 0, "the refusal");
        Assert.Equal(code, Login.subid);
        Assert.False(Login.IsLogined());
        Assert.Equal(("player", "server7", "0", "publish"), (seen!.User, seen.ServerName, seen.Timestamp, seen.ChannelKey));
        Assert.Matches("^1#publish#[0-9a-f]+#[0-9]+_[0-9]+#$", seen.Extra);
    }

    [Fact]
    public void A_wrong_signature_ends_the_login()
    {
        GlobalContext.logManager.GetPlatFormCfg().SetValue("defaultServerSign", "wrong");
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> lost = Listen(KxEventType.OnNetError);
        ConnectHelper.ConnectLogin();
        // An error line is a network error.
        Until(() => lost.Count > 0, "the refusal");
        Assert.Equal(0, Login.subid);
    }

    [Fact]
    public void A_taken_name_is_refused_with_its_code()
    {
        EnterLogin();
        EnterLogic();
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the first role");

        ConnectHelper.connectParams.user = "somebody else";
        Login.DoClean();
        EnterLogin();
        EnterLogic();
        List<object?[]> refused = Listen(KxEventType.OnEnterGameError);
        List<object?[]> codes = Listen(KxEventType.OnErrorCode);
        Login.EnterGame();
        Until(() => refused.Count > 0, "the refusal");
        Assert.Equal(302L, Assert.Single(refused)[0]);
        Assert.Equal(302L, Assert.Single(codes)[0]);
        Assert.False(Login.isRunning);
    }

    [Fact]
    public void Who_is_nobody_cant_be_chosen()
    {
        ConnectParams before = KxLuaHelper.GetConnectParam();
        Assert.Throws<ArgumentException>(() => KxLuaHelper.SetConnectParam(new ConnectParams()));
        Assert.Equal(before, KxLuaHelper.GetConnectParam());
        KxLuaHelper.SetConnectParam(before);
    }

    /// <summary>The channel wants to hear of new roles, and a desktop has nobody to tell it.</summary>
    [Fact]
    public void A_role_is_created_once_also_where_the_channel_has_no_sdk()
    {
        PlatformManager platform = GlobalContext.platformManager;
        GlobalContext.logManager.GetPlatFormCfg().SetValue("channelKey", "north_desktop_home");
        platform.PreLoad();
        platform.DoLoad();
        platform.OnLoginSuc($$"""{ "isSuc": true, "userType": 7, "openId": "u1", "serverSign": "{{SIGN}}" }""");
        EnterLogin();
        EnterLogic();
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the role");
        Assert.Single(Login.playerList);
        Assert.Equal("7northu1", ConnectHelper.connectParams.user);
    }

    [Fact]
    public void Events_of_the_world_come_by_long_poll_and_wait_while_a_scene_loads()
    {
        EnterLogin();
        EnterLogic();
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the role");
        var seen = new List<float>();
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            foreach (var (_, record) in proto.originObj!["msgList"]!.AsTable()!)
            {
                if (record!["type"]!.AsInt() != (int)AOIType.EntityMove)
                    continue;
                SpObject move = ProtoHelper.DecodeMsg(record["msg"]!.AsString()!, "EntityMove")!;
                seen.Add(ProtoHelper.ToFloat(move["curx"]!));
                move.DestroyObj();
            }
        });
        Proto.StartSpecialProto();
        for (int i = 0; i < 300; i++)
            mLogicServer.SendToAll(AOIType.EntityMove, move => move.Insert("curx", 25L));
        Until(() => seen.Count == 300, "all events");
        Assert.All(seen, x => Assert.Equal(0.25f, x));

        Proto.specialPaused = true;
        mLogicServer.SendToAll(AOIType.EntityMove, move => move.Insert("curx", 50L));
        bool isAnswered = false;
        ProtoHelper.RegProto("testReq", _ => isAnswered = true);
        ProtoHelper.SendTestProto(1, 2, "x");
        // Other replies don't wait.
        Until(() => isAnswered, "a reply");
        Step(5);
        Assert.Equal(300, seen.Count);
        Proto.specialPaused = false;
        Until(() => seen.Count > 300, "the event that waited");
    }

    private void EnterLogin()
    {
        ConnectHelper.ConnectLogin();
        Until(() => Login.subid > 0, "a session");
    }

    private void EnterLogic()
    {
        ConnectHelper.ConnectLogic();
        Until(() => Login.isRolesFetched, "the roles");
    }
}
