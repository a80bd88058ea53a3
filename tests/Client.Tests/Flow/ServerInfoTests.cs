/*
 * Feeds JSON texts to the application manager and checks the download page, the audit mode and the
 * emulator check that it derives from them. The constructor loads the platform configuration and
 * sets the required version first, because the results depend on the channel and on this version.
 * Invalid values must lead to "no page" or "off" instead of an exception.
 */
using Kestrun.Game;

namespace Kestrun.Tests.Flow;

/// <summary>Tests how the client reads the information of the central web server about the application.</summary>
public sealed class ServerInfoTests : ClientTest
{
    /// <summary>The application version that the server requires.</summary>
    private const int VERSION = 7;

    public ServerInfoTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.logManager.LoadPlatFormCfg();
        GlobalContext.platformManager.PreLoad();
        GlobalContext.verMgr.SetServerVersion(VERSION, res: 1);
    }

    private static AppMgr App => GlobalContext.appMgr;

    /// <summary>The server requires the version 7.</summary>
    [Theory]
    [InlineData("""{ "appVersion": 7, "url": { "publish": "https://a.example/7" } }""")]
    [InlineData("""{ "appVersion": "7", "url": { "publish": "https://a.example/7" } }""")]
    public void The_page_of_the_new_application_is_the_one_for_the_channel(string updateUrl)
    {
        // In this kind of string single braces are plain JSON, and only the double ones insert a
        // value. It is inserted without quotes, so it can be an object, an array or null.
        App.ParseAppUpateInfo($$"""{ "other": { "updateUrl": {{updateUrl}} } }""");

        // The version counts as equal whether it arrives as a number or as a string.
        Assert.Equal("https://a.example/7", App.GetAppUpdatedUrl("publish"));
    }

    /// <summary>The server requires the version 7, and this client's channel is "publish".</summary>
    [Theory]
    [InlineData("""{ "appVersion": 6, "url": { "publish": "https://a.example/6" } }""")]
    [InlineData("""{ "appVersion": 7, "url": { "north": "https://a.example/7" } }""")]
    [InlineData("""{ "appVersion": 7, "url": "https://a.example/7" }""")]
    [InlineData("""[]""")]
    [InlineData("""null""")]
    public void There_is_no_page_for_another_version_or_channel_or_with_invalid_data(string updateUrl)
    {
        App.ParseAppUpateInfo($$"""{ "other": { "updateUrl": {{updateUrl}} } }""");

        Assert.Null(App.GetAppUpdatedUrl("publish"));
    }

    /// <summary>This client's channel is "publish".</summary>
    [Theory]
    [InlineData("""{ "channel": ["north", "publish"] }""", true)]
    [InlineData("""{ "channel": ["north"] }""", false)]
    [InlineData("""{ "channel": "publish" }""", false)]
    [InlineData("3", false)]
    public void The_audit_mode_applies_only_to_the_listed_channels(string auditSpecial, bool isAuditMode)
    {
        // Only a list can name channels: the bare string "publish" has no effect, although it
        // equals the channel.
        App.ParseAppUpateInfo($$"""{ "other": { "auditSpecial": {{auditSpecial}} } }""");

        Assert.Equal(isAuditMode, GlobalContext.isAuditMode);
    }

    [Theory]
    [InlineData("""{ "isSimulatorLogin": 1 }""", true)]
    [InlineData("""{ "isSimulatorLogin": "1" }""", true)]
    [InlineData("""{ "isSimulatorLogin": [] }""", false)]
    [InlineData("{}", false)]
    public void The_emulator_check_is_on_only_if_its_value_is_one(string other, bool isOn)
    {
        // The whole "other" object is replaced here, so that {} covers a missing key.
        App.ParseAppUpateInfo($$"""{ "other": {{other}} }""");

        Assert.Equal(isOn, App.simulatorLogin);
    }
}
