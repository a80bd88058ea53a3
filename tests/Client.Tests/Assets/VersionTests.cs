using Engine;

namespace Kestrun.Tests.Assets;

public sealed class VersionTests : PackedTest
{
    private static readonly string mOld = new('A', 32);
    private static readonly string mNew = new('B', 32);

    public VersionTests()
    {
        Put("resources/Some/some.txt", "some");
        Put("publish.json", """{ "login": ["resources_some*"] }""");
        Install();
    }

    private static string Record => GlobalContext.appMgr.fileUpdatePath;

    /// <summary>A file that came, whatever is in it.</summary>
    private static VersionFile.FileInfoStruct Download(string name, string md5)
    {
        var file = new VersionFile.FileInfoStruct { name = name, md5 = md5, size = 5 };
        File.WriteAllText(file.sdFilePath, "hello");
        return file;
    }

    [Fact]
    public void Downloads_are_recorded_line_by_line_and_a_line_that_a_crash_cut_off_spoils_no_other()
    {
        Versions.UpdateFileRecordInSd(Download("a", mOld));
        Versions.UpdateFileRecordInSd(Download("b", mOld));
        Assert.Equal($"a,{mOld}\r\nb,{mOld}\r\n", File.ReadAllText(Record));
        Versions.UpdateFileRecordInSd(Download("a", mNew));
        Assert.Equal($"a,{mNew}\nb,{mOld}\n", File.ReadAllText(Record));

        // When the power goes, what had just come is empty.
        File.WriteAllText(Download("empty", mOld).sdFilePath, "");
        File.AppendAllText(Record, $"gone,{mOld}\nempty,{mOld}\none,two,three\nc,AAAA");
        GlobalContext.Clean();
        Install();
        Versions.UpdateFileRecordInSd(Download("d", mOld));
        Assert.Equal($"a,{mNew}\nb,{mOld}\nd,{mOld}\n", File.ReadAllText(Record));
        Assert.True(Versions.IsFileInSd(new() { name = "a", md5 = mNew.ToLowerInvariant() }, true));
        Assert.False(Versions.IsFileInSd(new() { name = "a", md5 = mOld }, true));
    }

    [Fact]
    public void A_failed_download_is_missing_again_unless_another_content_is_recorded()
    {
        VersionFile.FileInfoStruct file = Download("a", mOld);
        Versions.UpdateFileRecordInSd(file);
        Versions.DeleteFileRecordInSd(new() { name = "a", md5 = mNew });
        Assert.Equal(0, Versions.GetMissingABsCount());
        Versions.DeleteFileRecordInSd(file);
        Assert.Equal((1, 5L), (Versions.GetMissingABsCount(), Versions.GetAfterUpdateSize()));
        Assert.Equal("", File.ReadAllText(Record));
        Versions.UpdateMissingResourceFile(file);
        Assert.Equal((0, 0L), (Versions.GetMissingABsCount(), Versions.GetAfterUpdateSize()));
    }

    [Fact]
    public void Background_files_come_by_their_grade_and_those_without_one_last()
    {
        foreach ((string name, int grade) in new[] { ("x", 3), ("y", 0), ("z", 1), ("w", 0) })
            Versions.AddMissingResourceFile(new() { name = name, grade = grade });
        Assert.Equal(["z", "x", "y", "w"], Versions.GetAfterUpdateList().Select(file => file.name));
    }

    [Fact]
    public void A_version_file_can_not_name_files_outside_the_game()
    {
        var table = Versions.GetDictsByVersionFiles(new()
        {
            resources = [.. new[] { "../../prefs.json", "..", "sub/file", null!, "good.assets" }.Select(
                name => new VersionFile.FileInfoStruct { name = name, md5 = mOld })],
        }, true);
        Assert.Equal(["good.assets"], table.Keys);
        Assert.Equal(4, Errors.Count);
    }

    [Fact]
    public void The_scripts_load_with_the_login() =>
        Assert.Equal(["resources_some.assets", "lua.assets"], Versions.GetLoginPreloadList());
}
