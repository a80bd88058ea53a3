using System.Net;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>
/// Tests that the local web server answers only games. Any page in a browser on this machine can send requests to it.
/// </summary>
public sealed class WebServerTests : IDisposable
{
    private readonly TestFolder mFolder = new();
    private readonly WebServer mServer;
    private readonly HttpClient mClient = new();

    public WebServerTests()
    {
        mFolder.Write("part.txt", "content");
        mServer = new WebServer(mFolder);
    }

    public void Dispose()
    {
        mClient.Dispose();
        mServer.Dispose();
        mFolder.Dispose();
    }

    [Theory]
    [InlineData("Host", "127.0.0.1", HttpStatusCode.OK)]
    [InlineData("Host", "[::1]:80", HttpStatusCode.OK)]
    [InlineData("Host", "localhost:8010", HttpStatusCode.OK)]
    // A page can change the address of its own domain name to this machine after it was loaded.
    [InlineData("Host", "page.example:8010", HttpStatusCode.Forbidden)]
    [InlineData("Host", "127.0.0.1.page.example", HttpStatusCode.Forbidden)]
    [InlineData("Origin", "http://page.example", HttpStatusCode.Forbidden)]
    [InlineData("Origin", "null", HttpStatusCode.Forbidden)]
    public async Task Games_get_an_answer_and_web_pages_do_not(string header, string value, HttpStatusCode expected)
    {
        using var request = new HttpRequestMessage(HttpMethod.Get, mServer.Address + "part.txt");
        request.Headers.Add(header, value);

        using HttpResponseMessage response = await mClient.SendAsync(request);

        Assert.Equal(expected, response.StatusCode);
    }

    /// <summary>Otherwise, a client could fill the memory by requesting long paths again and again.</summary>
    [Fact]
    public async Task The_server_does_not_record_requested_paths_unless_a_test_needs_them()
    {
        await mClient.GetAsync(mServer.Address + "part.txt");

        Assert.Empty(mServer.RequestedPaths);
    }
}
