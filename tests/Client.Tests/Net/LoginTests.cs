using System.Net;
using System.Net.Sockets;
using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>Tests in which the real client logs in to the local servers.</summary>
public sealed class LoginTests : NetTest
{
    private readonly Sessions mSessions = new();
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;
    /// <summary>The network between the client and the login server.</summary>
    private readonly BadNetwork mLoginNetwork;
    /// <summary>The network between the client and the logic server.</summary>
    private readonly BadNetwork mLogicNetwork;

    public LoginTests()
    {
        mLoginServer = new LoginServer(mSessions, SIGN);
        mLogicServer = new LogicServer(mSessions);
        mLoginNetwork = new BadNetwork(mLoginServer.Port);
        mLogicNetwork = new BadNetwork(mLogicServer.Port);
        SetConnectParams(mLoginNetwork.Port, mLogicNetwork.Port);
    }

    public override void Dispose()
    {
        base.Dispose();
        mLoginNetwork.Dispose();
        mLogicNetwork.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }

    [Theory]
    [InlineData(Transfer.Normal)]
    [InlineData(Transfer.SingleBytes)]
    [InlineData(Transfer.Joined)]
    public void A_player_can_log_in_and_create_a_role(Transfer transfer)
    {
        // The first bytes of a frame cause this error if they arrive separately.
        ExpectErrors("decode data too short:");
        mLoginNetwork.Transfer = transfer;
        mLogicNetwork.Transfer = transfer;
        List<object?[]> sessions = RecordEvents(KxEventType.OnLoginServerSuccess);

        ConnectLogin();
        Assert.Equal((long)Login.subid, Assert.Single(sessions)[0]);
        // The client needs the login server no longer.
        Assert.False(Network.IsConnected());

        ConnectLogic();
        Assert.Empty(Login.playerList);

        Login.EnterGame();
        Until(() => Login.isLogicLogined && !Login.isRunning, "the login of the role");
        PlayerBrief role = Assert.Single(Login.playerList);
        Assert.Equal(HERO_NAME, role.name);
        Assert.Equal(CALLING, role.prof);
        Assert.Equal(1, role.level);
        Assert.Equal(SERVER_ID, role.createSrvId);
        Assert.Equal(role.playerId, Login.playerInfo.playerId);
        Assert.Equal(HERO_NAME, Login.playerInfo.name);

        GlobalContext.appMgr.Logout(bSend: true);
        Assert.False(Network.IsConnected());
    }

    [Theory]
    [InlineData(Transfer.Normal)]
    [InlineData(Transfer.SingleBytes)]
    [InlineData(Transfer.Joined)]
    public void The_client_calculates_the_time_of_the_server(Transfer transfer)
    {
        // The first bytes of a frame cause this error if they arrive separately.
        ExpectErrors("decode data too short:");
        mLogicNetwork.Transfer = transfer;
        long start = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
        double gameStart = Engine.Time.RealNow;
        ConnectLogin();
        ConnectLogic();

        Until(() => Proto.ping > 0, "the server's time");

        long end = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();
        // After the server's answer, the client counts the time of its frames. In a test it can pass faster than the
        // real time.
        long gameTime = (long)(1000 * (Engine.Time.RealNow - gameStart));
        Assert.InRange(Proto.serverTimeMilliSeconds, start, end + gameTime);
    }

    [Fact]
    public void The_client_can_connect_to_the_logic_server_as_soon_as_it_has_a_session()
    {
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnLoginServerSuccess, (long _) => ConnectHelper.ConnectLogic());

        ConnectHelper.ConnectLogin();

        Until(() => Login.isRolesFetched, "the roles");
        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void Scripts_receive_the_replies_to_their_requests()
    {
        ConnectLogin();
        ConnectLogic();
        Lua.LuaMachine scripts = GlobalContext.luaManager.Machine!;
        using Lua.LuaTable globals = scripts.GetGlobals();

        // The script requests the server's time. This request has the tag 2 and no content.
        Assert.True(scripts.Run("""
            replies = 0
            Kestrun.KxLuaCore.onProto = function(session, body)
                replies = replies + 1
                isSameSession = session == sentSession
                reply = body
            end
            sentSession = Kestrun.KxLuaCore.SendProto(2, "AA==")
            """));
        Until(() => globals.Get<int>("replies") > 0, "the reply");
        Step(5);

        Assert.Equal(1, globals.Get<int>("replies"));
        Assert.True(globals.Get<bool>("isSameSession"));
        Assert.NotEmpty(Convert.FromBase64String(globals.Get<string>("reply")));
    }

    [Fact]
    public void An_existing_role_is_used_again_after_a_reconnect()
    {
        ConnectLogin();
        ConnectLogic();
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the new role");
        long id = Login.playerInfo.playerId;

        GlobalContext.Reconnect();
        Assert.Empty(Login.playerList);
        ConnectLogin();
        ConnectLogic();
        Assert.True(Login.HasRole());
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the login of the role");

        Assert.Equal(id, Login.playerInfo.playerId);
        Assert.Single(Login.playerList);
    }

    /// <summary>
    /// The client finds the role by its name. With the name that the player has chosen, it would create another role at
    /// each login.
    /// </summary>
    [Fact]
    public void The_client_uses_the_name_that_the_server_has_given_to_a_new_role()
    {
        const string NEW_NAME = "Rowan Jr";
        const int ROLE_ID = 70;
        const int VALLEY = 1001;
        ConnectLogin();
        ConnectLogic();
        // The test sends the reply itself.
        mLogicNetwork.Transfer = Transfer.Blocked;
        Login.EnterGame();
        SpObject role = ProtoHelper.GetObj();
        role.Insert("id", ROLE_ID);
        role.Insert("name", NEW_NAME);
        role.Insert("prof", CALLING);
        role.Insert("level", 1);
        role.Insert("sceneId", VALLEY);
        role.Insert("createSrvId", SERVER_ID);
        SpObject reply = ProtoHelper.GetObj();
        reply.Insert("player", role);

        Proto.DoCallbackByName("createPlayer", reply);
        Until(() => Login.playerInfo.playerId == ROLE_ID, "the data of the role");

        Assert.Equal(NEW_NAME, Login.playerInfo.name);
        Assert.Equal(VALLEY, Login.playerInfo.mapId);
        Assert.True(Login.HasRole());
    }

    [Fact]
    public void The_client_can_log_in_after_an_interruption_at_any_step()
    {
        // The login server sends three lines.
        for (int step = 0; step < 3; step++)
        {
            Login.DoClean();
            mLoginNetwork.InterruptAfter = step;
            ConnectHelper.ConnectLogin();
            Until(() => mLoginNetwork.InterruptionCount > step && !Network.IsConnected(), $"the end of login {step}");
            Assert.Equal(0, Login.subid);

            ConnectLogin();
        }

        // The logic server accepts the session, and then sends the roles.
        for (int step = 0; step < 2; step++)
        {
            mLogicNetwork.InterruptAfter = step;
            Login.isRolesFetched = false;
            ConnectHelper.ConnectLogic();
            Until(() => mLogicNetwork.InterruptionCount > step && !Network.IsConnected(), $"the end of connection {step}");
            Assert.False(Login.isRolesFetched);

            ConnectLogic();
        }
    }

    /// <summary>
    /// The client begins another login if the roles don't arrive in time. After an interruption, the time for them starts
    /// again.
    /// </summary>
    [Fact]
    public void The_time_limit_for_the_roles_ends_with_its_connection()
    {
        const float PART_OF_LIMIT = 0.6f * FlowController.OVER_TIME;
        ConnectLogin();
        // The connection ends when the server has accepted the session, so the request for the roles gets no reply.
        mLogicNetwork.InterruptAfter = 1;
        ConnectHelper.ConnectLogic();
        Until(() => Login.isLogicConnected && !Network.IsConnected(), "the interruption");
        Step(1, PART_OF_LIMIT);

        mLogicNetwork.Transfer = Transfer.Blocked;
        ConnectHelper.ConnectLogic();
        Until(Network.IsConnected, "the next connection");
        Step(1, PART_OF_LIMIT);

        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void A_silent_server_blocks_neither_the_game_nor_the_next_attempt()
    {
        mLoginNetwork.Transfer = Transfer.Blocked;
        ConnectHelper.ConnectLogin();
        Until(Network.IsConnected, "the connection");
        Step(50);
        Assert.True(Network.IsConnected());
        Assert.Equal(0, Login.subid);

        mLoginNetwork.Transfer = Transfer.Normal;
        ConnectLogin();
    }

    [Fact]
    public void The_player_can_try_again_if_the_login_server_does_not_answer()
    {
        mLoginNetwork.Transfer = Transfer.Blocked;
        List<object?[]> messages = RecordEvents(KxEventType.OnConnectInfo);
        KxLuaHelper.DoSchemeLoginGame();
        Until(Network.IsConnected, "the connection");

        // The server has 30 seconds to answer. These frames take 14 seconds each.
        Step(frames: 2, seconds: 14);
        Assert.Empty(messages);
        Step(frames: 3, seconds: 2);
        // The code 0 means that there was no answer.
        Assert.Equal(0L, Assert.Single(messages)[0]);
        Assert.False(Network.IsConnected());

        mLoginNetwork.Transfer = Transfer.Normal;
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Login.isRolesFetched, "the roles at the next attempt");
    }

    /// <summary>A late success of a third attempt would change the next login.</summary>
    [Fact]
    public void A_login_ends_after_two_attempts_without_a_connection()
    {
        using (var listener = new TcpListener(IPAddress.Loopback, 0))
        {
            // Nobody listens at this port any more when the client connects.
            listener.Start();
            SetConnectParams(mLoginNetwork.Port, ((IPEndPoint)listener.LocalEndpoint).Port);
        }
        var node = new CennectLogicServerNode();

        node.Excute();
        Until(Network.HasConnectionFailed, "the end of the first attempt");
        Step(frames: 1, seconds: 1);
        Assert.Equal(CheckNodeState.WAITING, node.Check());
        Until(Network.HasConnectionFailed, "the end of the second attempt");
        Step(frames: 1, seconds: 1);
        Assert.Equal(CheckNodeState.FAILED, node.Check());

        // A third attempt would reset the failure.
        Assert.True(Network.HasConnectionFailed());
    }

    [Fact]
    public void Another_login_begins_if_the_logic_server_does_not_answer()
    {
        mLogicNetwork.Transfer = Transfer.Blocked;
        bool hasLoginBegun = false;
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.LoginOutGame, () =>
        {
            hasLoginBegun = true;
            // This node does nothing. The usual one would open the loading scene.
            return new ConnectLoginServerSuccessNode();
        });
        KxLuaHelper.DoSchemeLoginGame();
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.CennectLogicServer) &&
            Network.IsConnected(), "the connection");

        // The server has 30 seconds to answer.
        Step(frames: 3, seconds: 16);

        Assert.True(hasLoginBegun);
    }

    /// <summary>A server may refuse because it is full or under maintenance.</summary>
    [Fact]
    public void The_player_can_try_again_if_the_server_refuses_to_send_the_roles()
    {
        const int REFUSAL_CODE = 305;
        List<object?[]> messages = RecordEvents(KxEventType.OnConnectInfo);
        // During this call the server accepts sessions, but doesn't answer any request. The test does it instead.
        mLogicServer.ChangeWorld(_ =>
        {
            KxLuaHelper.DoSchemeLoginGame();
            Until(() => Login.isLogicConnected, "the connection");
            SpObject refusal = ProtoHelper.GetObj();
            refusal.Insert("retcode", REFUSAL_CODE);
            Proto.DoCallbackByName("getRoles", refusal);
            Until(() => messages.Count > 0, "the refusal");
            Step(3);
        });
        Assert.Equal((long)REFUSAL_CODE, Assert.Single(messages)[0]);
        // The steps of this login have ended.
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);

        KxLuaHelper.DoSchemeLoginGame();
        Until(() => Login.isRolesFetched, "the roles at the next attempt");
    }

    /// <summary>The operating system doesn't report an interruption far away, such as an unplugged cable.</summary>
    [Fact]
    public void The_client_disconnects_if_it_receives_no_messages()
    {
        ConnectLogin();
        ConnectLogic();
        // The client raises the event about a network error only if the player is in a scene.
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> errors = RecordEvents(KxEventType.OnNetError);
        mLogicNetwork.Transfer = Transfer.Blocked;

        // The client gives up after 20 seconds without any message. Three of these frames take 15 seconds.
        Step(frames: 3, seconds: 5);
        Assert.True(Network.IsConnected());
        Step(frames: 3, seconds: 5);
        Assert.False(Network.IsConnected());
        Assert.Single(errors);
    }

    /// <summary>Some servers ignore the request for their time.</summary>
    [Fact]
    public void The_client_stays_connected_while_it_receives_other_messages_than_the_time()
    {
        ConnectLogin();
        ConnectLogic();
        // The server's replies with its time ("adjustClock") no longer reach the client's clock. So the client believes
        // that the server ignores its request for the time.
        ProtoHelper.RegProto("adjustClock", _ => { });
        EnterGame();
        int eventCount = 0;
        ProtoHelper.RegProto("aoiEvent", _ => eventCount++);
        Proto.StartSpecialProto();

        for (int i = 1; i <= 10; i++)
        {
            Step(frames: 1, seconds: 5);
            SendMove(x: 0.25f);
            Until(() => eventCount >= i, "an event");
        }

        Assert.True(Network.IsConnected());
        // The delay is half the time that a reply takes. A request that the server ignores must not count. It has been
        // open for 50 seconds, and would lead to a delay of 25,000 milliseconds.
        Assert.InRange(Proto.delay, 0, 1500);
    }

    [Theory]
    [InlineData(LoginCode.LOGIN_FAIL)]
    [InlineData(LoginCode.FORBID_USER)]
    public void A_refused_login_stores_its_code_instead_of_a_session(int code)
    {
        LoginToken? token = null;
        mLoginServer.CheckLogin = received =>
        {
            token = received;
            return code;
        };

        ConnectHelper.ConnectLogin();
        Until(() => Login.subid != 0, "the refusal");

        Assert.Equal(code, Login.subid);
        Assert.False(Login.IsLogined());
        Assert.Equal("player", token!.User);
        Assert.Equal($"server{SERVER_ID}", token.ServerName);
        Assert.Equal("0", token.Timestamp);
        Assert.Equal("publish", token.ChannelKey);
        // The platform, the account at the channel ("publish" if there is no SDK), the device, the versions of the files and
        // of the application, and the channel key of the SDK, which is empty here.
        Assert.Matches("^1#publish#[0-9a-f]+#[0-9]+_[0-9]+#$", token.Extra);
    }

    [Fact]
    public void A_wrong_signature_causes_a_network_error()
    {
        const int NO_SESSION = 0;
        GlobalContext.logManager.GetPlatFormCfg().SetValue("defaultServerSign", "wrong");
        // The client raises the event about a network error only if the player is in a scene.
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> errors = RecordEvents(KxEventType.OnNetError);

        ConnectHelper.ConnectLogin();

        Until(() => errors.Count > 0, "the refusal");
        Assert.Equal(NO_SESSION, Login.subid);
    }

    [Fact]
    public void A_new_role_with_the_name_of_another_players_role_is_refused()
    {
        ConnectLogin();
        ConnectLogic();
        EnterGame();

        // Another player logs in and chooses the same name for the role, which is still in the connection parameters.
        Assert.Equal(HERO_NAME, ConnectHelper.connectParams.rolename);
        ConnectHelper.connectParams.user = "another player";
        Login.DoClean();
        ConnectLogin();
        ConnectLogic();
        List<object?[]> refusals = RecordEvents(KxEventType.OnEnterGameError);
        List<object?[]> errorCodes = RecordEvents(KxEventType.OnErrorCode);
        Login.EnterGame();
        Until(() => refusals.Count > 0, "the refusal");

        Assert.Equal((long)Refusal.NAME_TAKEN, Assert.Single(refusals)[0]);
        Assert.Equal((long)Refusal.NAME_TAKEN, Assert.Single(errorCodes)[0]);
        Assert.False(Login.isRunning);
    }

    [Fact]
    public void Scripts_can_not_set_empty_connection_data()
    {
        ConnectParams before = KxLuaHelper.GetConnectParam();

        Assert.Throws<ArgumentException>(() => KxLuaHelper.SetConnectParam(new ConnectParams()));
        Assert.Equal(before, KxLuaHelper.GetConnectParam());

        // Complete data causes no exception.
        KxLuaHelper.SetConnectParam(before);
    }

    /// <summary>The client reports each new role to the channel. On a desktop this isn't possible.</summary>
    [Fact]
    public void A_role_is_created_only_once_if_the_report_to_the_channel_is_not_possible()
    {
        LoginAtChannel("north_desktop_home", userType: 7, openId: "u1");

        ConnectLogin();
        ConnectLogic();
        EnterGame();

        Assert.Single(Login.playerList);
    }

    [Fact]
    public void The_name_of_an_account_consists_of_the_user_type_the_platform_and_the_id_from_the_channel()
    {
        LoginAtChannel("north_desktop_home", userType: 7, openId: "u1");

        ConnectLogin();

        Assert.Equal("7" + "north" + "u1", ConnectHelper.connectParams.user);
    }

    [Fact]
    public void All_events_arrive_even_if_the_server_sends_many()
    {
        const int COUNT = 300;
        List<float> positions = ReceiveMoves();

        for (int i = 0; i < COUNT; i++)
            SendMove(x: 0.25f);
        Until(() => positions.Count == COUNT, "all events");

        Assert.All(positions, x => Assert.Equal(0.25f, x));
    }

    [Fact]
    public void Events_wait_while_a_scene_loads_but_replies_do_not()
    {
        List<float> positions = ReceiveMoves();
        // The client sets this while a scene loads.
        Proto.specialPaused = true;
        SendMove(x: 0.5f);
        bool isAnswered = false;
        ProtoHelper.RegProto("testReq", _ => isAnswered = true);
        ProtoHelper.SendTestProto(index: 1, timestamp: 2, guid: "x");

        Until(() => isAnswered, "the reply");
        Step(5);
        Assert.Empty(positions);

        Proto.specialPaused = false;
        Until(() => positions.Count > 0, "the event that was held back");
    }

    private static void LoginAtChannel(string channelKey, int userType, string openId)
    {
        PlatformManager platform = GlobalContext.platformManager;
        GlobalContext.logManager.GetPlatFormCfg().SetValue("channelKey", channelKey);
        platform.PreLoad();
        platform.DoLoad();
        platform.OnLoginSuc(
            $$"""{ "isSuc": true, "userType": {{userType}}, "openId": "{{openId}}", "serverSign": "{{SIGN}}" }""");
    }

    private void ConnectLogin()
    {
        ConnectHelper.ConnectLogin();
        Until(() => Login.subid > 0, "a session");
    }

    private void ConnectLogic()
    {
        ConnectHelper.ConnectLogic();
        Until(() => Login.isRolesFetched, "the roles");
    }

    private void EnterGame()
    {
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the login of the role");
    }

    /// <summary>Lets the server send an event about a movement.</summary>
    private void SendMove(float x) =>
        mLogicServer.SendToAll(AOIType.EntityMove, move => move.Insert("curx", ProtoHelper.ToSpObjFloat(x)));

    /// <summary>Enters the game and requests events.</summary>
    /// <returns>A list that receives the positions of all movements from now on.</returns>
    private List<float> ReceiveMoves()
    {
        ConnectLogin();
        ConnectLogic();
        EnterGame();
        var positions = new List<float>();
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            foreach (var (_, entry) in proto.originObj!["msgList"]!.AsTable()!)
            {
                if (entry!["type"]!.AsInt() != (int)AOIType.EntityMove)
                    continue;
                SpObject move = ProtoHelper.DecodeMsg(entry["msg"]!.AsString()!, "EntityMove")!;
                positions.Add(ProtoHelper.ToFloat(move["curx"]!));
                move.DestroyObj();
            }
        });
        Proto.StartSpecialProto();
        return positions;
    }
}
