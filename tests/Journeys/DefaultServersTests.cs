using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class DefaultServersTests
{
    [Theory]
    [InlineData("", true)]
    [InlineData("--size 800x600", true)]
    [InlineData("--offline", false)]
    [InlineData("--server 127.0.0.1", false)]
    [InlineData("--scene tryout", false)]
    [InlineData("--servers others", false)]
    public void Who_names_no_servers_plays_the_newest_version_on_those_beside_the_program(string arguments, bool isUsual)
    {
        using var folder = new TestFolder();
        Options asked = Options.Parse(arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries));
        // Those of the game's address, if nobody gives it out with others.
        Options without = asked.WithDefaultServers(folder);
        Assert.Equal((isUsual, asked.ServerCommand), (without.IsUpdating, without.ServerCommand));
        folder.Write("web/versions.json", "");
        // Also if a virus scanner has taken their program away, or the game would look for them elsewhere.
        string server = Path.Combine(folder, OperatingSystem.IsWindows() ? "kestrun-server.exe" : "kestrun-server");
        string[] servers = asked.WithDefaultServers(folder).ServerCommand;
        Assert.Equal(isUsual, servers.Contains(server));
        // Without a folder they would forget the heroes.
        Assert.True(servers is [] or [.., "--data", _]);
    }
}
