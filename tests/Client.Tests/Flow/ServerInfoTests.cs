using Kestrun.Game;
using Xunit;

namespace Kestrun.Tests.Flow;

/// <summary>What the central server may say about the application.</summary>
public sealed class ServerInfoTests : ClientTest
{
    public ServerInfoTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.logManager.LoadPlatFormCfg();
        GlobalContext.platformManager.PreLoad();
        GlobalContext.verMgr.SetServerVersion(7, 1);
    }

    private static AppMgr App => GlobalContext.appMgr;

    [Theory]
    [InlineData("""{ "appVersion": 7, "url": { "publish": "https://a.example/7" } }""", "https://a.example/7")]
    [InlineData("""{ "appVersion": "7", "url": { "publish": "https://a.example/7" } }""", "https://a.example/7")]
    [InlineData("""{ "appVersion": 6, "url": { "publish": "https://a.example/6" } }""", null)]
    [InlineData("""{ "appVersion": 7, "url": { "other": "https://a.example/7" } }""", null)]
    [InlineData("""{ "appVersion": 7, "url": "https://a.example/7" }""", null)]
    [InlineData("""[]""", null)]
    [InlineData("""null""", null)]
    public void A_newer_application_is_offered_where_its_version_and_channel_fit(string update, string? url)
    {
        App.ParseAppUpateInfo($$"""{ "other": { "updateUrl": {{update}} } }""");
        Assert.Equal(url, App.GetAppUpdatedUrl("publish"));
    }

    [Theory]
    [InlineData("""{ "auditSpecial": { "channel": ["x", "publish"] }, "isSimulatorLogin": 1 }""", true, true)]
    [InlineData("""{ "auditSpecial": { "channel": ["x"] }, "isSimulatorLogin": "1" }""", false, true)]
    [InlineData("""{ "auditSpecial": { "channel": "publish" }, "isSimulatorLogin": [] }""", false, false)]
    [InlineData("""{ "auditSpecial": 3 }""", false, false)]
    public void Switches_count_only_when_they_are_as_they_should_be(string other, bool isAudit, bool isSimulator)
    {
        App.ParseAppUpateInfo($$"""{ "other": {{other}} }""");
        Assert.Equal((isAudit, isSimulator), (GlobalContext.isAuditMode, App.simulatorLogin));
    }
}
