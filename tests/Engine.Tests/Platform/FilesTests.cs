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
            Files.DeleteUnfinished(mFolder);
            Assert.Equal([file.Name], Directory.GetFiles(Path.GetDirectoryName(Target)!));
        });
        Assert.True(File.Exists(Target));
    }
}
