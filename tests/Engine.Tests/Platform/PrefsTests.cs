using Xunit;

namespace Engine.Tests.Platform;

public sealed class PrefsTests : WorldTest
{
    protected override HostOptions Options => new() { DataPath = Folder };

    [Fact]
    public void Values_outlive_the_host()
    {
        Prefs.Set("count", 3);
        Prefs.Set("volume", 0.5f);
        Prefs.Set("name", "2026-01-02T03:04:05Z");
        Host.Dispose();

        using var next = new Host(Options);
        Assert.Equal((3, 0.5f, "2026-01-02T03:04:05Z"),
            (Prefs.GetInt("count"), Prefs.GetFloat("volume"), Prefs.GetText("name")));
        Assert.Equal(9, Prefs.GetInt("name", 9));
        Prefs.RemoveAll();
        Assert.False(Prefs.Has("count"));
    }

    [Theory]
    [InlineData("{ \"count\": ")]
    [InlineData("")]
    [InlineData("[3]")]
    [InlineData("\0\0\0\0")]
    public void A_broken_file_is_put_aside_and_none_takes_its_place(string text)
    {
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        Directory.CreateDirectory(App.PersistentPath);
        for (int i = 0; i < 2; i++)
        {
            File.WriteAllText(file, text + i);
            Assert.Equal(0, Prefs.GetInt("count"));
            Assert.Equal(text + i, File.ReadAllText(Prefs.Aside!));
            Assert.Contains(Prefs.Aside!, Errors[^1]);
            Prefs.Set("count", 3);
            QuitAndReturn();
            Assert.Equal((3, null), (Prefs.GetInt("count"), Prefs.Aside));
            QuitAndReturn();
        }
        Assert.Equal(2, Directory.GetFiles(App.PersistentPath, "*.broken*").Length);
    }

    [Fact]
    public void What_another_game_has_written_meanwhile_stays()
    {
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        Prefs.Set("mine", 1);
        Prefs.Set("old", 1);
        Assert.True(Prefs.Save());
        File.WriteAllText(file, """{ "mine": 1, "old": 1, "theirs": 2 }""");
        Prefs.Set("mine", 3);
        Prefs.Remove("old");
        QuitAndReturn();
        Assert.Equal((3, 2, false), (Prefs.GetInt("mine"), Prefs.GetInt("theirs"), Prefs.Has("old")));
    }

    [Fact]
    public void Settings_that_another_program_has_open_are_neither_put_aside_nor_written_over()
    {
        ExpectErrors("can't be written");
        Prefs.Set("mine", 1);
        QuitAndReturn();
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        using (var held = new HeldFile(file))
            Assert.Equal((1, null, true), (Prefs.GetInt("mine"), Prefs.Aside, held.WasRefused));

        File.WriteAllText(file, """{ "mine": 1, "theirs": 2 }""");
        Prefs.Set("mine", 3);
        using (new HeldFile(file, isForLong: true))
            Assert.False(Prefs.Save());
        using (var held = new HeldFile(file))
            Assert.Equal((true, true), (Prefs.Save(), held.WasRefused));
        QuitAndReturn();
        Assert.Equal((3, 2), (Prefs.GetInt("mine"), Prefs.GetInt("theirs")));
    }

    /// <summary>Whatever ends the game then.</summary>
    [Fact]
    public void What_has_changed_is_on_the_disk_a_moment_later()
    {
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        Prefs.Set("count", 3);
        Step(2, 0.9f);
        Until(() => File.Exists(file));
        DateTime written = File.GetLastWriteTimeUtc(file);
        Prefs.Set("count", 3);
        Step(5, 1);
        Assert.Equal(written, File.GetLastWriteTimeUtc(file));
        Assert.Contains("3", File.ReadAllText(file));

        ExpectErrors("can't be written");
        File.Delete(file);
        Directory.CreateDirectory(file);
        Prefs.Set("count", 4);
        Step(2);
        Until(() => Prefs.HasFailed);
        Directory.Delete(file);
        Step(31, 1);
        Until(() => !Prefs.HasFailed);
        Assert.Contains("4", File.ReadAllText(file));
    }

    [Theory]
    [InlineData("99999999999999999999999")]
    [InlineData("-99999999999")]
    [InlineData("[3]")]
    [InlineData("null")]
    public void A_senseless_value_counts_as_none(string value)
    {
        Directory.CreateDirectory(App.PersistentPath);
        File.WriteAllText(Path.Combine(App.PersistentPath, "prefs.json"), $$"""{ "count": {{value}} }""");
        Assert.Equal((7, 0.5f, "x"), (Prefs.GetInt("count", 7), Prefs.GetFloat("count", 0.5f), Prefs.GetText("count", "x")));
    }

    [Fact]
    public void Where_nothing_can_be_written_the_values_wait()
    {
        Prefs.Set("count", 3);
        File.WriteAllText(App.PersistentPath, "in its place");
        Assert.False(Prefs.Save());
        Assert.Contains("can't be written", Assert.Single(Errors));
        File.Delete(App.PersistentPath);
        Assert.True(Prefs.Save());
        Assert.True(File.Exists(Path.Combine(App.PersistentPath, "prefs.json")));
        Prefs.RemoveAll();
    }
}
