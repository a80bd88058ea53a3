using Xunit;

namespace Engine.Tests.Platform;

public sealed class FilesTests : IDisposable
{
    private readonly TestFolder mFolder = new();

    private string Target => Path.Combine(mFolder, "deep", "file.txt");

    public void Dispose() => mFolder.Dispose();

    [Fact]
    public void A_write_that_fails_leaves_the_old_content_and_nothing_else()
    {
        Files.Replace(Target, "old");
        Assert.Throws<InvalidOperationException>(() => Files.Replace(Target, file =>
        {
            file.Write("half of the new"u8);
            file.Flush();
            throw new InvalidOperationException();
        }));
        Assert.Equal("old", File.ReadAllText(Target));
        Assert.Equal([Target], Directory.GetFiles(mFolder, "*", SearchOption.AllDirectories));
    }

    [Fact]
    public void What_a_killed_process_left_goes_but_not_what_is_being_written()
    {
        Files.Replace(Target, file =>
        {
            File.WriteAllText(file.Name + ".part", "");
            File.SetLastWriteTimeUtc(file.Name + ".part", DateTime.UtcNow.AddDays(-1));
            string folder = Files.GetUnfinishedName(Target);
            Directory.CreateDirectory(folder);
            File.WriteAllText(Path.Combine(folder, "half"), "");
            Directory.SetLastWriteTimeUtc(folder, DateTime.UtcNow.AddDays(-1));
            Files.DeleteUnfinished(mFolder);
            Assert.Equal([file.Name], Directory.GetFileSystemEntries(Path.GetDirectoryName(Target)!));
        });
        Assert.True(File.Exists(Target));
    }

    [Fact]
    public void A_download_takes_the_place_of_a_file_that_is_open_and_a_later_start_clears_that_away()
    {
        using var windows = new WindowsFiles();
        Files.Replace(Target, "old");
        string download = mFolder.Write("new", "new");
        using (var open = new StreamReader(new FileStream(Target, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete)))
        {
            Files.ReplaceOpenFile(download, Target);
            Assert.Equal(("new", "old"), (File.ReadAllText(Target), open.ReadToEnd()));
        }
        string aside = Assert.Single(Directory.GetFiles(Path.GetDirectoryName(Target)!), file => file != Target);
        File.SetLastWriteTimeUtc(aside, DateTime.UtcNow.AddDays(-1));
        Files.DeleteUnfinished(mFolder);
        Assert.False(File.Exists(aside));
    }

    [Fact]
    public void A_file_that_somebody_reads_is_replaced_as_soon_as_he_has_done()
    {
        using var windows = new WindowsFiles();
        Files.Replace(Target, "old");
        Action<string, string> usual = Files.MoveFile;
        int refusals = 3;
        Files.MoveFile = (file, place) =>
        {
            if (place == Target && refusals-- > 0)
                throw new UnauthorizedAccessException();
            usual(file, place);
        };
        try
        {
            Files.Replace(Target, "new");
        }
        finally
        {
            Files.MoveFile = usual;
        }
        Assert.Equal("new", File.ReadAllText(Target));
    }

    /// <summary>The game would stand still at each try to save.</summary>
    [Fact]
    public void Who_has_no_rights_hears_so_at_once_where_that_means_nothing_else()
    {
        bool usual = Files.IsAccessDeniedWhenInUse;
        Files.IsAccessDeniedWhenInUse = false;
        int tries = 0;
        try
        {
            Assert.Throws<UnauthorizedAccessException>(() => Files.RetryWhileInUse(() =>
            {
                tries++;
                throw new UnauthorizedAccessException();
            }));
        }
        finally
        {
            Files.IsAccessDeniedWhenInUse = usual;
        }
        Assert.Equal(1, tries);
    }
}
