using Kestrun.Desktop;

namespace Kestrun.Journeys;

/// <summary>The servers that the game starts if the player's options name no others.</summary>
public sealed class DefaultServersTests : IDisposable
{
    private readonly TestFolder mFolder = new();

    public void Dispose() => mFolder.Dispose();

    /// <summary>A player who starts the game by a double click gives no options.</summary>
    [Theory]
    [InlineData("")]
    [InlineData("--size 800x600")]
    public void Without_options_for_servers_the_game_updates_and_starts_the_servers_beside_the_program(string arguments)
    {
        AddPublishedVersions();

        Options options = Parse(arguments).WithDefaultServers(mFolder);

        Assert.True(options.IsUpdating);
        // The program is named although it is missing here. Otherwise the game would connect to other servers.
        string program = OperatingSystem.IsWindows() ? "kestrun-server.exe" : "kestrun-server";
        Assert.Contains(Path.Combine(mFolder, program), options.ServerCommand);
    }

    [Fact]
    public void Without_published_versions_beside_the_program_the_game_updates_from_the_servers_that_its_package_names()
    {
        Options options = Parse("").WithDefaultServers(mFolder);

        Assert.True(options.IsUpdating);
        Assert.Empty(options.ServerCommand);
    }

    [Theory]
    [InlineData("--offline")]
    [InlineData("--server 127.0.0.1")]
    [InlineData("--scene tryout")]
    [InlineData("--servers others")]
    public void Options_for_servers_stay_as_the_player_has_chosen_them(string arguments)
    {
        AddPublishedVersions();

        Options options = Parse(arguments);

        Assert.Same(options, options.WithDefaultServers(mFolder));
    }

    /// <summary>Without this folder, the servers would forget the heroes.</summary>
    /// <param name="arguments">The player can name another program for the servers, here "others", which the game then starts.</param>
    [Theory]
    [InlineData("")]
    [InlineData("--servers others")]
    public void Servers_that_the_game_starts_get_a_folder_for_their_data(string arguments)
    {
        AddPublishedVersions();

        string[] command = Parse(arguments).WithDefaultServers(mFolder).ServerCommand;

        Assert.True(command is [.., "--data", _], $"The command has no folder: {string.Join(' ', command)}");
    }

    private static Options Parse(string arguments) =>
        Options.Parse(arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries));

    private void AddPublishedVersions() => mFolder.Write("web/versions.json", "");
}
