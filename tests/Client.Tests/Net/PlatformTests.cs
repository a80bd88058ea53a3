/*
 * Checks how the client derives platform data and the user id from a channel key and an SDK's
 * login result, what it passes to the Android SDK, and which login reports it sends over HTTP. The
 * platform manager and event dispatcher are static state, so tests that use the manager call
 * LoadChannel first. The Android tests bypass it and wrap a RecordingActivity, whose recorded
 * calls they compare. The report test runs a local ReportServer and polls for response events,
 * because requests finish asynchronously.
 */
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
    /// <summary>The key of a channel that has an SDK: platform, system and name.</summary>
    private const string CHANNEL_WITH_SDK = "north_desktop_home";

    private static PlatformManager Platform => GlobalContext.platformManager;

    /// <summary>
    /// A channel whose key contains "publish" has no SDK. Its whole key is the name of its platform. This also holds for a
    /// key that doesn't have three parts.
    /// </summary>
    [Theory]
    [InlineData("publish", "publish", null, true)]
    [InlineData("my_publish_gs", "my_publish_gs", null, true)]
    [InlineData("north_desktop_home", "north", "desktop", false)]
    [InlineData("plain", "plain", null, false)]
    public void The_key_of_a_channel_with_an_SDK_consists_of_platform_system_and_name(
        string key, string platform, string? system, bool isWithoutSdk)
    {
        LoadChannel(key);

        // The key "north_desktop_home" yields "north" and "desktop". "my_publish_gs" has three
        // parts too, but stays whole because it contains "publish".
        Assert.Equal(platform, Platform.GetChannelData().platformKey);
        Assert.Equal(system, Platform.GetChannelData().systemKey);
        // "plain" is also kept whole, yet counts as a channel with an SDK, so this flag can't be
        // derived from a missing system key.
        Assert.Equal(isWithoutSdk, Platform.IsDefaultChannel());
    }

    [Fact]
    public void The_user_id_contains_the_account_from_the_sdk()
    {
        LoadChannel(CHANNEL_WITH_SDK);
        List<object?[]> logins = [];
        GlobalContext.eventDispatcher.Register(KxEventType.OnSdkLoginCallback,
            (int isSuccess, long canSwitch, int hasCenter) => logins.Add([isSuccess, canSwitch, hasCenter]));

        Platform.OnLoginSuc("""
            { "isSuc": "True", "isShowCenter": true, "userType": 7, "openId": "u1", "serverSign": "s3cret",
              "timestamp": "2026-01-02T03:04:05Z" }
            """);

        // The user type, the platform and the account.
        Assert.Equal("7" + "north" + "u1", ConnectHelper.connectParams.user);
        // The text "True" and the JSON value true both arrive as 1. The login result has no member
        // for canSwitch, which arrives as 0.
        Assert.Equal([1, 0L, 1], Assert.Single(logins));
        Assert.Equal("s3cret", Platform.GetLoginResult().serverSign);
        // The signature is only valid for exactly this text.
        Assert.Equal("2026-01-02T03:04:05Z", Platform.GetLoginResult().timestamp);
        Assert.DoesNotContain("s3cret", Platform.GetLoginResult().ToString());
    }

    [Fact]
    public void The_server_can_set_the_user_id_of_a_channel()
    {
        LoadChannel(CHANNEL_WITH_SDK);

        Platform.SetAuditSpecialData(new Dictionary<string, object?>
        {
            ["forceUserId"] = new Dictionary<string, object?> { [CHANNEL_WITH_SDK] = "reviewer" },
        });

        Assert.Equal("reviewer", Platform.GenUserId());
        // A null entry ends the override, so GenUserId no longer returns the forced id.
        Platform.SetAuditSpecialData(new Dictionary<string, object?> { ["forceUserId"] = null });
        Assert.NotEqual("reviewer", Platform.GenUserId());
    }

    [Theory]
    [InlineData("no json, but s3cret")]
    // The user type must be a number.
    [InlineData("""{ "userType": "x", "serverSign": "s3cret" }""")]
    public void The_signature_of_an_invalid_login_is_not_logged(string loginResult)
    {
        LoadChannel(CHANNEL_WITH_SDK);

        Platform.OnLoginSuc(loginResult);

        // Comparing the whole list proves that the fixed message is all that was logged. An
        // exception's own text could quote the input and with it the signature.
        Assert.Equal(["parse login result error."], Errors);
    }

    [Fact]
    public void The_android_sdk_is_only_used_for_what_it_supports()
    {
        var activity = new RecordingActivity();

        Assert.False(new PlatformAndroid(activity).Logout());

        // The activity answers false to this query, so Logout must stop there and not go on to
        // call the SDK's logout.
        Assert.Equal(["isSupportLogout"], activity.Calls.Select(call => call.Method));
    }

    /// <summary>The channel reads the members in this order.</summary>
    [Fact]
    public void The_android_sdk_receives_a_purchase_as_json()
    {
        var activity = new RecordingActivity();

        new PlatformAndroid(activity).Pay(new U8PayParams { userId = "u", custom = "3#1#x" });

        (string method, string? json) = Assert.Single(activity.Calls);
        Assert.Equal("pay", method);
        JObject purchase = JObject.Parse(json!);
        // JObject keeps the members in the order of the text, so this comparison also detects a
        // reordered, missing or extra member.
        Assert.Equal(
            "userId playerName playerLevel productId productName productDesc serverId postAmount playerId timestamp " +
            "custom exchange serverName", GetMemberNames(purchase));
        Assert.Equal("u", (string)purchase["userId"]!);
        Assert.Equal("3#1#x", (string)purchase["custom"]!);
        // A field that was left unset is still written, as null, so the channel gets the full set
        // of members.
        Assert.Equal(JTokenType.Null, purchase["exchange"]!.Type);
    }

    /// <summary>The channel reads the members in this order.</summary>
    [Fact]
    public void The_android_sdk_receives_a_report_as_json()
    {
        var activity = new RecordingActivity();

        new PlatformAndroid(activity).SubmitGameData(new U8ExtraGameData { dataType = 4, roleID = "5" });

        (string method, string? json) = Assert.Single(activity.Calls);
        Assert.Equal("submitExtraData", method);
        JObject report = JObject.Parse(json!);
        Assert.Equal(
            "dataType roleID roleName roleLevel serverID serverName registTime changeTime custom roleSex partyName " +
            "roleType vipLevel diamond moneyType", GetMemberNames(report));
        Assert.Equal(4, (int)report["dataType"]!);
        Assert.Equal("5", (string)report["roleID"]!);
    }

    [Fact]
    public void A_failed_call_of_the_android_sdk_returns_null()
    {
        // RecordingActivity throws for this method. PlatformAndroid has to catch that, log an
        // error and return null.
        Assert.Null(new PlatformAndroid(new RecordingActivity()).GetSimulatorCode());

        Assert.NotEmpty(Errors);
    }

    [Fact]
    public void The_operator_receives_a_report_when_the_player_reaches_a_stage()
    {
        // The operator's server expects these numbers.
        const int LOGIN_STARTED = 3;
        const int LOGIN_DONE = 4;
        using var server = new ReportServer();
        GlobalContext.appMgr.customUrl = server.Address;
        // The client reads the address only once in a process, and earlier tests may have set another one.
        typeof(HttpHelper).GetField("mCustomUrl", BindingFlags.NonPublic | BindingFlags.Static)!.SetValue(null, null);
        var responseIds = new List<long>();
        GlobalContext.eventDispatcher.Register(KxEventType.OnHttpResponse, (long id, string _) => responseIds.Add(id));

        // Without an SDK there is no login to report.
        LoadChannel("publish");
        // Must send nothing: the list of requests at the end has only the two entries of the
        // channel with an SDK.
        Platform.Login();

        LoadChannel(CHANNEL_WITH_SDK);
        Platform.Login();
        // Waiting here keeps the two reports in order and makes sure that the address has been
        // read before it changes.
        Until(() => responseIds.Count == 1, "the first response");

        // Later changes of the address are ignored.
        GlobalContext.appMgr.customUrl = "http://elsewhere.invalid";
        Platform.OnLoginSuc("""{ "isSuc": true, "userType": 7, "openId": "u 1" }""");
        Until(() => responseIds.Count == 2, "the second response");

        // Before the login the account is sent as 0. Afterwards it is the openId, form-encoded, so
        // "u 1" becomes "u+1".
        Assert.Equal(
        [
            $"POST /api/convert login_type={LOGIN_STARTED}&player_id=0&account=0&ieme={App.DeviceId}",
            $"POST /api/convert login_type={LOGIN_DONE}&player_id=0&account=u+1&ieme={App.DeviceId}",
        ], server.Requests);
        // The IDs begin above this number, and rise with each request.
        Assert.True(responseIds[0] > 10_000_000);
        Assert.Equal(responseIds[0] + 1, responseIds[1]);
    }

    /// <summary>
    /// The key has to be in the configuration before PreLoad and DoLoad run. Calling this again
    /// switches to another channel, as the report test does.
    /// </summary>
    private static void LoadChannel(string key)
    {
        GlobalContext.logManager.GetPlatFormCfg().SetValue("channelKey", key);
        Platform.PreLoad();
        Platform.DoLoad();
    }

    private static string GetMemberNames(JObject json) => string.Join(' ', json.Properties().Select(member => member.Name));

    /// <summary>A web server that records the forms that it receives.</summary>
    private sealed class ReportServer : IDisposable
    {
        private readonly TcpService mService;

        public ReportServer() => mService = new TcpService(0, HandleRequest);

        public string Address => $"http://127.0.0.1:{mService.Port}";

        /// <summary>The method, the path and the form of each request.</summary>
        public ConcurrentQueue<string> Requests { get; } = new();

        public void Dispose() => mService.Dispose();

        /// <summary>
        /// Reads one request by hand: the request line, the headers up to the empty line, and as
        /// many characters as Content-Length states. Characters and bytes agree in number here
        /// because a URL-encoded form is pure ASCII.
        /// </summary>
        private async Task HandleRequest(NetworkStream stream, CancellationToken end)
        {
            using var reader = new StreamReader(stream);
            string requestLine = (await reader.ReadLineAsync(end))!;
            int length = 0;
            while (await reader.ReadLineAsync(end) is { Length: > 0 } header)
            {
                if (header.StartsWith("Content-Length:", StringComparison.OrdinalIgnoreCase))
                    length = int.Parse(header["Content-Length:".Length..]);
            }

            char[] form = new char[length];
            // ReadBlockAsync continues until the array is full or the stream ends, while a plain
            // read could return only part of the form.
            await reader.ReadBlockAsync(form, end);
            string methodAndPath = requestLine[..requestLine.LastIndexOf(' ')];
            // Recorded before the answer is sent, so a test that has seen the response can rely on
            // finding the request in the queue.
            Requests.Enqueue(methodAndPath + " " + new string(form));
            await stream.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 0\r\nConnection: close\r\n\r\n"u8.ToArray(), end);
        }
    }

    /// <summary>An Android activity that records its calls. It supports no optional function.</summary>
    private sealed class RecordingActivity : IActivity
    {
        public List<(string Method, string? Argument)> Calls { get; } = [];

        /// <summary>
        /// Records the method with its first argument, which must be a string or null because of
        /// the cast. Queries whose names begin with "is" get false, others null.
        /// </summary>
        public object? Call(string method, params object?[] args)
        {
            if (method == "getSimulatorCode")
                throw new InvalidOperationException("This method doesn't exist.");
            Calls.Add((method, (string?)args.FirstOrDefault()));
            return method.StartsWith("is", StringComparison.Ordinal) ? false : null;
        }
    }
}
