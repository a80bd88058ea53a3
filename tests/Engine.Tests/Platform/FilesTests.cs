using Xunit;

namespace Engine.Tests.Platform;

public sealed class FilesTests : IDisposable
{
    private readonly TestFolder mFolder = new();

    private string Target => Path.Combine(mFolder, "deep", "file.txt");
    private string TargetFolder => Path.GetDirectoryName(Target)!;

    public void Dispose() => mFolder.Dispose();

    [Fact]
    public void A_failed_write_keeps_the_old_content_and_leaves_no_other_file()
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
    public void Old_unfinished_files_and_folders_are_deleted_but_not_a_file_that_is_being_written()
    {
        DateTime yesterday = DateTime.UtcNow.AddDays(-1);
        Files.Replace(Target, unfinished =>
        {
            string oldFile = Files.GetUnfinishedName(Target);
            File.WriteAllText(oldFile, "");
            File.SetLastWriteTimeUtc(oldFile, yesterday);
            string oldFolder = Files.GetUnfinishedName(Target);
            Directory.CreateDirectory(oldFolder);
            File.WriteAllText(Path.Combine(oldFolder, "file"), "");
            Directory.SetLastWriteTimeUtc(oldFolder, yesterday);

            Files.DeleteUnfinished(mFolder);

            Assert.Equal([unfinished.Name], Directory.GetFileSystemEntries(TargetFolder));
        });
        Assert.True(File.Exists(Target));
    }

    [Fact]
    public void On_Windows_an_open_file_is_renamed_when_it_is_replaced_and_deleted_later()
    {
        using var windows = new WindowsMoveRule();
        Files.Replace(Target, "old");
        string newFile = mFolder.Write("new", "new");

        var stream = new FileStream(Target, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete);
        using (var openFile = new StreamReader(stream))
        {
            Files.ReplaceOpenFile(newFile, Target);
            Assert.Equal("new", File.ReadAllText(Target));
            Assert.Equal("old", openFile.ReadToEnd());
        }

        // The renamed file is deleted when it is older than an hour.
        string renamedFile = Assert.Single(Directory.GetFiles(TargetFolder), file => file != Target);
        File.SetLastWriteTimeUtc(renamedFile, DateTime.UtcNow.AddDays(-1));
        Files.DeleteUnfinished(mFolder);
        Assert.False(File.Exists(renamedFile));
    }

    [Fact]
    public void On_Windows_a_file_that_is_in_use_is_replaced_as_soon_as_it_is_free()
    {
        // With this rule, a denied access can mean that the file is in use.
        using var windows = new WindowsMoveRule();
        Files.Replace(Target, "old");
        Action<string, string> moveFile = Files.MoveFile;
        // While another program has the file open, Windows denies the access.
        int remainingFailures = 3;
        Files.MoveFile = (file, target) =>
        {
            if (target == Target && remainingFailures > 0)
            {
                remainingFailures--;
                throw new UnauthorizedAccessException();
            }
            moveFile(file, target);
        };

        try
        {
            Files.Replace(Target, "new");
        }
        finally
        {
            Files.MoveFile = moveFile;
        }

        Assert.Equal("new", File.ReadAllText(Target));
    }

    /// <summary>
    /// Windows denies the access to a file that another program has open, so a second try can help there. On Linux a
    /// permission is missing then, and further tries would only stop the game for a second.
    /// </summary>
    [Fact]
    public void On_Linux_an_action_is_not_tried_again_if_a_permission_is_missing()
    {
        bool oldValue = Files.IsAccessDeniedWhenInUse;
        // This is the value on Linux.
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
            Files.IsAccessDeniedWhenInUse = oldValue;
        }

        Assert.Equal(1, tries);
    }
}
