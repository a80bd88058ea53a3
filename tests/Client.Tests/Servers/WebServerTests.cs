using System.Net;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>The local web server is for games on this machine, and every page that a browser shows can reach it.</summary>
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
    // A page's own name can lead to this machine at its second question.
    [InlineData("Host", "page.example:8010", HttpStatusCode.Forbidden)]
    [InlineData("Host", "127.0.0.1.page.example", HttpStatusCode.Forbidden)]
    [InlineData("Origin", "http://page.example", HttpStatusCode.Forbidden)]
    [InlineData("Origin", "null", HttpStatusCode.Forbidden)]
    public async Task It_answers_games_and_no_pages(string header, string value, HttpStatusCode answer)
    {
        using var request = new HttpRequestMessage(HttpMethod.Get, mServer.Address + "part.txt");
        request.Headers.Add(header, value);
        Assert.Equal(answer, (await mClient.SendAsync(request)).StatusCode);
    }

    /// <summary>Whoever asks for long paths again and again would fill the machine's memory.</summary>
    [Fact]
    public async Task What_it_was_asked_for_it_keeps_only_for_tests()
    {
        await mClient.GetAsync(mServer.Address + "part.txt");
        Assert.Empty(mServer.RequestedPaths);
    }
}
