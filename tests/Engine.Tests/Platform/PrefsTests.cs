/*
 * Checks that Prefs keeps its values in a JSON file through restarts, damaged contents, locks by
 * other programs and failed writes. Several tests set values and then call QuitAndRestart, so that
 * the getters have to answer from the file and not from memory. Others write, lock or replace
 * prefs.json directly to act as another program. Prefs is static, so the tests hold no object of
 * it and reach it through the game that the base class runs.
 */
using Xunit;

namespace Engine.Tests.Platform;

public sealed class PrefsTests : WorldTest
{
    protected override HostOptions Options => new() { DataPath = Folder };

    private static string FilePath => Path.Combine(App.PersistentPath, "prefs.json");

    [Fact]
    public void Values_are_still_there_after_a_restart()
    {
        // A JSON reader that recognises dates could return this text in another format, so it has
        // to come back character for character.
        const string TEXT_LIKE_A_DATE = "2026-01-02T03:04:05Z";
        Prefs.Set("count", 3);
        Prefs.Set("volume", 0.5f);
        Prefs.Set("name", TEXT_LIKE_A_DATE);

        QuitAndRestart();

        Assert.Equal(3, Prefs.GetInt("count"));
        Assert.Equal(0.5f, Prefs.GetFloat("volume"));
        Assert.Equal(TEXT_LIKE_A_DATE, Prefs.GetText("name"));
    }

    [Fact]
    public void The_fallback_is_used_for_a_value_of_another_type()
    {
        Prefs.Set("name", "text");

        Assert.Equal(9, Prefs.GetInt("name", 9));
    }

    [Fact]
    public void All_values_can_be_removed()
    {
        Prefs.Set("count", 3);

        Prefs.RemoveAll();

        Assert.False(Prefs.Has("count"));
    }

    /// <summary>
    /// Each content gets the digit of its round appended and is still no JSON object: the first
    /// case becomes an object without its closing brace, the third one [3]0.
    /// </summary>
    [Theory]
    [InlineData("{ \"count\": ")]
    [InlineData("")]
    [InlineData("[3]")]
    [InlineData("\0\0\0\0")]
    public void Each_damaged_file_is_kept_under_a_new_name_and_the_game_starts_without_values(string damagedContent)
    {
        Directory.CreateDirectory(App.PersistentPath);
        // The second round finds a kept file from the first one, so the count of 2 at the end
        // proves that it wasn't overwritten.
        for (int i = 0; i < 2; i++)
        {
            File.WriteAllText(FilePath, damagedContent + i);
            // This access reads the file, so it has to come before the checks of DamagedFilePath
            // and Errors.
            Assert.Equal(0, Prefs.GetInt("count"));
            Assert.Equal(damagedContent + i, File.ReadAllText(Prefs.DamagedFilePath!));
            Assert.Contains(Prefs.DamagedFilePath!, Errors[^1]);

            // New values are written to a new file.
            Prefs.Set("count", 3);
            QuitAndRestart();
            Assert.Equal(3, Prefs.GetInt("count"));
            Assert.Null(Prefs.DamagedFilePath);
            // Without this second restart, the next round would still get the 3 from memory and
            // not read the damaged file.
            QuitAndRestart();
        }
        Assert.Equal(2, Directory.GetFiles(App.PersistentPath, "*.broken*").Length);
    }

    [Fact]
    public void Only_changed_values_are_written_so_those_of_another_running_game_are_kept()
    {
        Prefs.Set("changed", 1);
        Prefs.Set("removed", 1);
        // Saving now leaves no pending changes, so only the two made after the file is replaced
        // can be written at the end.
        Assert.True(Prefs.Save());
        // Another game adds a value.
        File.WriteAllText(FilePath, """{ "changed": 1, "removed": 1, "other": 2 }""");

        Prefs.Set("changed", 3);
        Prefs.Remove("removed");
        QuitAndRestart();

        Assert.Equal(3, Prefs.GetInt("changed"));
        Assert.False(Prefs.Has("removed"));
        // Prefs didn't know this value before the restart, so it survives only if the changes are
        // merged into the current contents of the file.
        Assert.Equal(2, Prefs.GetInt("other"));
    }

    [Fact]
    public void A_file_that_another_program_has_open_for_a_moment_is_still_read()
    {
        Prefs.Set("count", 1);
        QuitAndRestart();

        using var lockedFile = new LockedFile(FilePath);

        Assert.Equal(1, Prefs.GetInt("count"));
        Assert.Null(Prefs.DamagedFilePath);
        // Without this check, the test would also pass if the lock had no effect.
        Assert.True(lockedFile.WasAccessRefused);
    }

    [Fact]
    public void A_file_that_another_program_has_open_for_longer_stays_in_place_and_can_be_read_later()
    {
        Prefs.Set("saved", 1);
        Prefs.Set("changed", 1);
        QuitAndRestart();

        using (new LockedFile(FilePath, staysLocked: true))
        {
            Assert.False(Prefs.TryRead());
            Assert.Equal(0, Prefs.GetInt("saved"));
            // Set works although the file couldn't be read. This 2 has to win over the 1 in the
            // file when the later read merges both.
            Prefs.Set("changed", 2);
        }
        Assert.True(Prefs.TryRead());

        Assert.Equal(1, Prefs.GetInt("saved"));
        Assert.Equal(2, Prefs.GetInt("changed"));
        Assert.Null(Prefs.DamagedFilePath);
        Assert.Equal([FilePath], Directory.GetFiles(App.PersistentPath, "prefs.json*"));
    }

    /// <summary>On Windows, missing permissions cause the same error as replacing a file that another program has open.</summary>
    [Fact]
    public void A_file_without_read_permission_does_not_count_as_open_in_another_program()
    {
        ExpectErrors("can't be read");
        using var windows = new WindowsMoveRule();
        // Opening a folder as a file fails like opening a file without permission.
        Directory.CreateDirectory(FilePath);

        // The result would only be false for a file that another program has open. This one counts as damaged.
        Assert.True(Prefs.TryRead());
        Assert.NotNull(Prefs.DamagedFilePath);
    }

    [Fact]
    public void A_file_that_another_program_has_open_is_written_later_and_keeps_its_other_values()
    {
        ExpectErrors("can't be written");
        Prefs.Set("changed", 1);
        Assert.True(Prefs.Save());
        File.WriteAllText(FilePath, """{ "changed": 1, "other": 2 }""");
        Prefs.Set("changed", 3);

        // The lock outlasts the tries within this call, so Save gives up, but the changed value
        // stays pending for the next call.
        using (new LockedFile(FilePath, staysLocked: true))
            Assert.False(Prefs.Save());
        // This lock ends when the first access has failed, and then the next try succeeds.
        using (var lockedFile = new LockedFile(FilePath))
        {
            Assert.True(Prefs.Save());
            Assert.True(lockedFile.WasAccessRefused);
        }

        QuitAndRestart();
        Assert.Equal(3, Prefs.GetInt("changed"));
        Assert.Equal(2, Prefs.GetInt("other"));
    }

    [Fact]
    public void A_change_is_written_within_two_seconds_but_an_equal_value_is_not()
    {
        Prefs.Set("count", 3);
        // Two steps of 0.9 seconds make 1.8, just below the promised limit.
        Step(2, 0.9f);
        Until(() => File.Exists(FilePath));
        Assert.Contains("3", File.ReadAllText(FilePath));
        DateTime writeTime = File.GetLastWriteTimeUtc(FilePath);

        Prefs.Set("count", 3);
        Step(5, 1);

        Assert.Equal(writeTime, File.GetLastWriteTimeUtc(FilePath));
    }

    [Fact]
    public void A_failed_write_is_tried_again_half_a_minute_later()
    {
        ExpectErrors("can't be written");
        Prefs.Set("count", 4);
        // No file can be written where a folder is.
        Directory.CreateDirectory(FilePath);
        Step(2, 1);
        Until(() => Prefs.HasFailed);

        Directory.Delete(FilePath);
        // 31 steps of one second exceed the half minute. Neither Set nor Save is called, so the
        // steps alone cause the new try.
        Step(31, 1);
        Until(() => !Prefs.HasFailed);

        Assert.Contains("4", File.ReadAllText(FilePath));
    }

    [Theory]
    [InlineData("99999999999999999999999")]
    [InlineData("-99999999999")]
    [InlineData("[3]")]
    [InlineData("null")]
    public void The_fallback_is_used_for_an_invalid_value_in_the_file(string value)
    {
        Directory.CreateDirectory(App.PersistentPath);
        File.WriteAllText(FilePath, $$"""{ "count": {{value}} }""");

        Assert.Equal(7, Prefs.GetInt("count", 7));
        // The two numbers among the cases lie within the range of float, but not of int, and still
        // count as invalid here.
        Assert.Equal(0.5f, Prefs.GetFloat("count", 0.5f));
        Assert.Equal("x", Prefs.GetText("count", "x"));
    }

    [Fact]
    public void Values_that_could_not_be_saved_are_saved_by_the_next_attempt()
    {
        Prefs.Set("count", 3);
        // A file in place of the folder.
        File.WriteAllText(App.PersistentPath, "");
        Assert.False(Prefs.Save());
        Assert.Contains("can't be written", Assert.Single(Errors));

        File.Delete(App.PersistentPath);
        Assert.True(Prefs.Save());
        Assert.True(File.Exists(FilePath));
    }
}
