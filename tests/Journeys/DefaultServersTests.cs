using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class DefaultServersTests
{
    /// <summary>
    /// A player who starts the game by a double click gives no options. The game then starts the servers beside the program, if there are
    /// any.
    /// </summary>
    [Theory]
    [InlineData("", true)]
    [InlineData("--size 800x600", true)]
    [InlineData("--offline", false)]
    [InlineData("--server 127.0.0.1", false)]
    [InlineData("--scene tryout", false)]
    [InlineData("--servers others", false)]
    public void Without_options_for_servers_the_game_updates_and_starts_the_servers_beside_the_program(
        string arguments, bool usesDefaultServers)
    {
        using var folder = new TestFolder();
        Options options = Options.Parse(arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries));

        // A folder without published versions has no servers. The game then uses those at the address in its package.
        Options withoutServers = options.WithDefaultServers(folder);
        Assert.Equal(usesDefaultServers, withoutServers.IsUpdating);
        Assert.Equal(options.ServerCommand, withoutServers.ServerCommand);

        // With published versions, the servers' program is named even if it is missing. Otherwise the game would connect to other servers.
        folder.Write("web/versions.json", "");
        string program = Path.Combine(folder, OperatingSystem.IsWindows() ? "kestrun-server.exe" : "kestrun-server");
        string[] command = options.WithDefaultServers(folder).ServerCommand;
        Assert.Equal(usesDefaultServers, command.Contains(program));
        // Without a data folder, the servers would forget the heroes.
        Assert.True(command is [] or [.., "--data", _]);
    }
}
