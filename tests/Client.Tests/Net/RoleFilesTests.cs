using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>Tests of the files in which the logic server saves the heroes of each account.</summary>
public sealed class RoleFilesTests : IDisposable
{
    private const int VALLEY = 1001;
    private const int SERVER_ID = 7;

    private readonly TestFolder mFolder = new();
    private readonly Sessions mSessions = new();

    /// <summary>The folder of the first copy of the game.</summary>
    private string FirstFolder => Path.Combine(mFolder, "roles");
    /// <summary>The folder of the second copy of the game.</summary>
    private string SecondFolder => Path.Combine(mFolder, "beside", "roles");

    public void Dispose() => mFolder.Dispose();

    [Fact]
    public void A_hero_keeps_its_position_when_the_server_ends_during_the_game()
    {
        var position = new Vector3(-5.44f, 0.5f, 16.6f);
        using (var server = new LogicServer(mSessions, mFolder))
        {
            using var player = new Bot(mSessions, server.Port, "Wren", VALLEY);
            player.Move(position, position);
            server.Dispose();
        }

        using var nextServer = new LogicServer(mSessions, mFolder);
        using var returningPlayer = new Bot(mSessions, nextServer.Port, "Wren");
        SpObject roles = returningPlayer.Request("getRoles", ("serverId", SERVER_ID))["playerList"]!;
        Vector3 found = returningPlayer.EnterScene(roles["0"]!["id"]!.AsLong(), VALLEY);

        // The height depends on the ground.
        Assert.Equal(position.X, found.X, 0.02f);
        Assert.Equal(position.Z, found.Z, 0.02f);
    }

    /// <summary>All servers that the player can choose are this one. Another choice must not hide the player's heroes.</summary>
    [Fact]
    public void An_account_has_the_same_heroes_on_each_server_of_the_list()
    {
        using (var roles = new Roles(mFolder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = SERVER_ID, SceneId = VALLEY });
        using var server = new LogicServer(mSessions, mFolder);
        using var player = new Bot(mSessions, server.Port, "Wren");

        SpObject list = player.Request("getRoles", ("serverId", SERVER_ID + 1))["playerList"]!;

        Assert.Equal("Wren", list["0"]!["name"]!.AsString());
    }

    /// <summary>This happens after a change of the game's content. Without another place, the player couldn't log in.</summary>
    [Fact]
    public void A_hero_whose_last_place_no_longer_exists_begins_in_the_first_place()
    {
        const int MISSING_PLACE = 999;
        using (var roles = new Roles(mFolder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = SERVER_ID, SceneId = MISSING_PLACE });

        using var server = new LogicServer(mSessions, mFolder);
        using var player = new Bot(mSessions, server.Port, "Wren");
        SpObject role = player.Request("getRoles", ("serverId", SERVER_ID))["playerList"]!["0"]!;

        Assert.Equal(VALLEY, role["sceneId"]!.AsInt());
    }

    /// <summary>
    /// While the content lacks an item, the hero can put on another one of the same kind. Later the content can have both.
    /// </summary>
    [Fact]
    public void A_hero_wears_only_the_newer_one_of_two_saved_hats()
    {
        const int REMOVED_ITEM = 999, TRAVELLERS_HAT = 1, HOOD = 7;
        using (var roles = new Roles(mFolder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, Worn = [REMOVED_ITEM, HOOD, TRAVELLERS_HAT] });

        using var savedRoles = new Roles(mFolder);

        Assert.Equal([REMOVED_ITEM, TRAVELLERS_HAT], Assert.Single(savedRoles.GetRoles("Wren")).Worn);
    }

    [Fact]
    public void Heroes_that_could_not_be_saved_are_saved_as_soon_as_it_is_possible()
    {
        using (var roles = new Roles(FirstFolder))
        {
            // A file with the folder's name makes it impossible to save anything there.
            Directory.Delete(FirstFolder);
            File.WriteAllText(FirstFolder, "");
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = SERVER_ID, SceneId = VALLEY });
            Poll.Until(() => roles.HasUnsavedChanges("Wren"), "the failure");
            File.Delete(FirstFolder);
        }

        using var savedRoles = new Roles(FirstFolder);
        Assert.Equal("Wren", Assert.Single(savedRoles.GetRoles("Wren")).Name);
    }

    [Fact]
    public void The_server_waits_for_a_file_that_another_program_has_open()
    {
        using (var roles = new Roles(mFolder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = SERVER_ID, SceneId = VALLEY });
        // The lock ends when an access was refused for the first time.
        using var openFile = new LockedFile(Assert.Single(Directory.GetFiles(mFolder)));

        using var savedRoles = new Roles(mFolder);

        Assert.Equal("Wren", Assert.Single(savedRoles.GetRoles("Wren")).Name);
        Assert.True(openFile.WasAccessRefused);
    }

    [Fact]
    public void Only_the_file_of_the_changed_hero_is_written_again()
    {
        using var server = new LogicServer(mSessions, mFolder, hasClock: false);
        using var player = new Bot(mSessions, server.Port, "Wren", VALLEY);
        using var otherPlayer = new Bot(mSessions, server.Port, "Anna", VALLEY);
        AdvanceOneSecond();
        string[] files = [];
        string[] texts = [];
        Poll.Until(() =>
        {
            files = Directory.GetFiles(mFolder, "*.json");
            texts = [.. files.Select(File.ReadAllText)];
            return files.Length == 2 && !texts.Any(text => text.Contains("\"Position\": null"));
        }, "a file with a position for each player");

        var position = new Vector3(-5.44f, 0.5f, 16.6f);
        player.Move(position, position);
        AdvanceOneSecond();

        Poll.Until(() => CountChangedFiles() == 1, "the new position");

        int CountChangedFiles() => files.Where((file, i) => File.ReadAllText(file) != texts[i]).Count();

        void AdvanceOneSecond()
        {
            for (float time = 0; time <= 1; time += LogicServer.STEP_TIME)
                server.Step();
        }
    }

    /// <summary>The copies are played sometimes at the same time, and sometimes separately.</summary>
    [Fact]
    public void Two_copies_of_the_game_exchange_their_heroes()
    {
        // Both copies begin with the same hero, and then get new ones separately.
        AddHero(FirstFolder, account: "Wren", name: "Wren");
        RoleFiles.Import(SecondFolder, FirstFolder);
        AddHero(SecondFolder, account: "Wren", name: "Anna");
        AddHero(SecondFolder, account: "Bo", name: "Bo");
        AddHero(FirstFolder, account: "Wren", name: "Cy");

        // Of a hero that both copies know, the one with more experience counts. Heroes of the other copy come last.
        SetExperienceOfWren(SecondFolder, 300);
        RoleFiles.Import(FirstFolder, SecondFolder);
        Assert.Equal(["Wren 300", "Cy 0", "Anna 0"], ReadHeroes(FirstFolder, "Wren"));
        Assert.Equal(["Bo 0"], ReadHeroes(FirstFolder, "Bo"));

        SetExperienceOfWren(FirstFolder, 500);
        RoleFiles.Import(FirstFolder, SecondFolder);
        RoleFiles.Import(SecondFolder, FirstFolder);
        Assert.Equal(["Wren 500", "Anna 0", "Cy 0"], ReadHeroes(SecondFolder, "Wren"));
        Assert.Equal(["Wren 500", "Cy 0", "Anna 0"], ReadHeroes(FirstFolder, "Wren"));
    }

    [Fact]
    public void Heroes_that_this_copy_can_not_use_are_not_imported()
    {
        AddHero(FirstFolder, account: "Wren", name: "Wren");
        AddHero(SecondFolder, account: "Bo", name: "Bo");
        string file = Assert.Single(Directory.GetFiles(SecondFolder));
        AddHero(SecondFolder, account: "Anna", name: "Anna");

        // The content of this copy doesn't contain this calling.
        File.WriteAllText(file, File.ReadAllText(file).Replace("\"Prof\": 1", "\"Prof\": 99"));
        RoleFiles.Import(FirstFolder, SecondFolder);
        Assert.Empty(ReadHeroes(FirstFolder, "Bo"));

        // A damaged file doesn't affect the heroes of other accounts.
        File.WriteAllText(file, "{");
        RoleFiles.Import(FirstFolder, SecondFolder);
        Assert.Empty(ReadHeroes(FirstFolder, "Bo"));
        Assert.Single(ReadHeroes(FirstFolder, "Wren"));
        Assert.Single(ReadHeroes(FirstFolder, "Anna"));
    }

    /// <summary>Games choose heroes by their names, so the second hero with a name could never be played.</summary>
    [Fact]
    public void A_hero_whose_name_is_already_taken_is_not_imported()
    {
        const int FIRST_CALLING = 1;
        const int SECOND_CALLING = 2;
        using (var roles = new Roles(FirstFolder))
            roles.Add("Wren", new Role { Name = "Dee", Prof = FIRST_CALLING });
        using (var roles = new Roles(SecondFolder))
        {
            roles.Add("Wren", new Role { Name = "Dee", Prof = SECOND_CALLING, Created = 7, Experience = 300 });
            // Upper and lower case make no difference.
            roles.Add("Bo", new Role { Name = "dee", Prof = SECOND_CALLING, Created = 8 });
        }

        RoleFiles.Import(FirstFolder, SecondFolder);
        RoleFiles.Import(SecondFolder, FirstFolder);

        using var firstRoles = new Roles(FirstFolder);
        using var secondRoles = new Roles(SecondFolder);
        Assert.Equal(FIRST_CALLING, Assert.Single(firstRoles.GetRoles("Wren")).Prof);
        Assert.Empty(firstRoles.GetRoles("Bo"));
        Assert.Equal(SECOND_CALLING, Assert.Single(secondRoles.GetRoles("Wren")).Prof);
        Assert.Single(secondRoles.GetRoles("Bo"));
    }

    [Theory]
    [InlineData("")]
    [InlineData("""{ "User": "Wren", "Roles": [""")]
    [InlineData("""{ "User": "Wren", "Roles": [ null ] }""")]
    [InlineData("""{ "User": "Wren", "Roles": [ { "Name": "Wren", "Prof": 99 } ] }""")]
    public void A_damaged_file_is_reported_and_kept(string text)
    {
        using (var roles = new Roles(mFolder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1 });
        string file = Assert.Single(Directory.GetFiles(mFolder));
        File.WriteAllText(file, text);

        string message = Assert.Throws<InvalidDataException>(() => new Roles(mFolder)).Message;

        Assert.Contains(file, message);
        Assert.Equal(text, File.ReadAllText(file));
    }

    private static void AddHero(string folder, string account, string name)
    {
        using var roles = new Roles(folder);
        roles.Add(account, new Role { Name = name, Prof = 1, Created = 7 });
    }

    /// <summary>Sets the experience of the hero "Wren", which is the first one of its account.</summary>
    private static void SetExperienceOfWren(string folder, int experience)
    {
        using var roles = new Roles(folder);
        roles.GetRoles("Wren")[0].Experience = experience;
        roles.Save("Wren");
    }

    /// <summary>
    /// Returns the name and the experience of an account's heroes. Also checks that their IDs are valid, different, and
    /// the same each time the file is read.
    /// </summary>
    private static string[] ReadHeroes(string folder, string account)
    {
        long[] ids;
        using (var roles = new Roles(folder))
            ids = [.. roles.GetRoles(account).Select(role => role.Id)];

        using var sameRoles = new Roles(folder);
        Assert.Equal(ids, sameRoles.GetRoles(account).Select(role => role.Id));
        Assert.All(ids, id => Assert.True(id > 0));
        Assert.Equal(ids.Length, ids.Distinct().Count());
        return [.. sameRoles.GetRoles(account).Select(role => $"{role.Name} {role.Experience}")];
    }
}
