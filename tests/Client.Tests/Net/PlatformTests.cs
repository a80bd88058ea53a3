using System.Collections.Concurrent;
using System.Net.Sockets;
using System.Reflection;
using Engine;
using Kestrun.Game;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Net;

public sealed class PlatformTests : NetTest
{
    private static PlatformManager Platform => GlobalContext.platformManager;

    [Theory]
    [InlineData("publish", "publish", null, true)]
    [InlineData("my_publish_gs", "my_publish_gs", null, true)]
    [InlineData("north_desktop_home", "north", "desktop", false)]
    [InlineData("plain", "plain", null, false)]
    public void A_channel_key_has_three_parts_or_is_one(string key, string platform, string? system, bool isDefault)
    {
        Load(key);
        Assert.Equal((platform, system), (Platform.GetChannelData().platformKey, Platform.GetChannelData().systemKey));
        Assert.Equal(isDefault, Platform.IsDefaultChannel());
    }

    [Fact]
    public void The_sdk_names_the_player()
    {
        Load("north_desktop_home");
        List<object?[]> logins = [];
        GlobalContext.eventDispatcher.Register(KxEventType.OnSdkLoginCallback,
            (int isDone, long canSwitch, int hasCenter) => logins.Add([isDone, canSwitch, hasCenter]));
        Platform.OnLoginSuc("""
            { "isSuc": "True", "isShowCenter": true, "userType": 7, "openId": "u1", "serverSign": "s3cret",
              "timestamp": "2026-01-02T03:04:05Z" }
            """);
        Assert.Equal("7northu1", ConnectHelper.connectParams.user);
        Assert.Equal([1, 0L, 1], Assert.Single(logins));
        Assert.Equal("s3cret", Platform.GetLoginResult().serverSign);
        Assert.Equal("2026-01-02T03:04:05Z", Platform.GetLoginResult().timestamp);
        Assert.DoesNotContain("s3cret", Platform.GetLoginResult().ToString());

        Platform.SetAuditSpecialData(new Dictionary<string, object?>
        {
            ["forceUserId"] = new Dictionary<string, object?> { ["north_desktop_home"] = "reviewer" },
        });
        Assert.Equal("reviewer", Platform.GenUserId());
        Platform.SetAuditSpecialData(new Dictionary<string, object?> { ["forceUserId"] = null });
    }

    [Theory]
    [InlineData("no json, but s3cret")]
    [InlineData("""{ "userType": "x", "serverSign": "s3cret" }""")]
    public void A_login_that_can_not_be_read_keeps_its_signature_out_of_the_log(string answer)
    {
        Load("north_desktop_home");
        Platform.OnLoginSuc(answer);
        Assert.Equal(["parse login result error."], Errors);
    }

    [Fact]
    public void Android_gets_its_records_as_json_and_is_asked_before_it_acts()
    {
        var activity = new Activity();
        var android = new PlatformAndroid(activity);
        Assert.False(android.Logout());
        android.Pay(new U8PayParams { userId = "u", custom = "3#1#x" });
        android.SubmitGameData(new U8ExtraGameData { dataType = 4, roleID = "5" });
        Assert.Equal(["isSupportLogout", "pay", "submitExtraData"], activity.Calls.Select(call => call.Method));
        // The channel reads them in these orders.
        JObject purchase = JObject.Parse(activity.Calls[1].Argument!);
        Assert.Equal(
            "userId playerName playerLevel productId productName productDesc serverId postAmount playerId timestamp " +
            "custom exchange serverName", string.Join(' ', purchase.Properties().Select(member => member.Name)));
        Assert.Equal(("u", "3#1#x", JTokenType.Null),
            ((string)purchase["userId"]!, (string)purchase["custom"]!, purchase["exchange"]!.Type));
        JObject report = JObject.Parse(activity.Calls[2].Argument!);
        Assert.Equal(
            "dataType roleID roleName roleLevel serverID serverName registTime changeTime custom roleSex partyName " +
            "roleType vipLevel diamond moneyType", string.Join(' ', report.Properties().Select(member => member.Name)));
        Assert.Equal((4, "5"), ((int)report["dataType"]!, (string)report["roleID"]!));
        Assert.Null(android.GetSimulatorCode());
        Assert.NotEmpty(Errors);
    }

    [Fact]
    public void The_operator_hears_how_far_the_player_came()
    {
        using var taker = new FormTaker();
        GlobalContext.appMgr.customUrl = taker.Address;
        // Earlier tests may have reported elsewhere, and the first address counts.
        typeof(HttpHelper).GetField("mCustomUrl", BindingFlags.NonPublic | BindingFlags.Static)!.SetValue(null, null);
        var answers = new List<long>();
        GlobalContext.eventDispatcher.Register(KxEventType.OnHttpResponse, (long id, string _) => answers.Add(id));

        Load("publish");
        Platform.Login();
        Load("north_desktop_home");
        Platform.Login();
        Until(() => answers.Count == 1, "the first answer");
        GlobalContext.appMgr.customUrl = "http://elsewhere.invalid";
        Platform.OnLoginSuc("""{ "isSuc": true, "userType": 7, "openId": "u 1" }""");
        Until(() => answers.Count == 2, "the second answer");

        string device = App.DeviceId;
        Assert.Equal(
        [
            $"POST /api/convert login_type=3&player_id=0&account=0&ieme={device}",
            $"POST /api/convert login_type=4&player_id=0&account=u+1&ieme={device}",
        ], taker.Forms);
        Assert.Equal(answers[0] + 1, answers[1]);
        Assert.True(answers[0] > 10000000);
    }

    private static void Load(string channelKey)
    {
        GlobalContext.logManager.GetPlatFormCfg().SetValue("channelKey", channelKey);
        Platform.PreLoad();
        Platform.DoLoad();
    }

    /// <summary>A web server that only notes what it is sent.</summary>
    private sealed class FormTaker : IDisposable
    {
        private readonly TcpService mService;

        public FormTaker() => mService = new TcpService(0, Serve);

        public string Address => $"http://127.0.0.1:{mService.Port}";
        public ConcurrentQueue<string> Forms { get; } = new();

        public void Dispose() => mService.Dispose();

        private async Task Serve(NetworkStream stream, CancellationToken end)
        {
            using var reader = new StreamReader(stream);
            string request = (await reader.ReadLineAsync(end))!;
            int length = 0;
            while (await reader.ReadLineAsync(end) is { Length: > 0 } header)
            {
                if (header.StartsWith("Content-Length:", StringComparison.OrdinalIgnoreCase))
                    length = int.Parse(header["Content-Length:".Length..]);
            }

            char[] form = new char[length];
            await reader.ReadBlockAsync(form, end);
            Forms.Enqueue(request[..request.LastIndexOf(' ')] + " " + new string(form));
            await stream.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 0\r\nConnection: close\r\n\r\n"u8.ToArray(), end);
        }
    }

    private sealed class Activity : IActivity
    {
        public List<(string Method, string? Argument)> Calls { get; } = [];

        public object? Call(string method, params object?[] args)
        {
            if (method == "getSimulatorCode")
                throw new InvalidOperationException("there is none");
            Calls.Add((method, (string?)args.FirstOrDefault()));
            return method.StartsWith("is", StringComparison.Ordinal) ? false : null;
        }
    }
}
