/*
 * Drives the client's version manager directly, without a server or a real transfer. The
 * constructor packs one small bundle and starts the client, so each test begins with a loaded
 * version file. Most tests then put fake files into the writable folder with CreateDownload,
 * report them as finished or failed, and compare the exact text of the record or the set of
 * missing files. The others pass hand-made file entries to the manager and check the order or the
 * names that come back.
 */
using Engine;

namespace Kestrun.Tests.Assets;

/// <summary>The record of downloads, the set of missing files, and what a version file may contain.</summary>
public sealed class VersionTests : PackedTest
{
    /// <summary>
    /// The length of "hello", which CreateDownload writes, so the stated size and the real one
    /// agree.
    /// </summary>
    private const int FILE_SIZE = 5;

    /// <summary>
    /// As long as an MD5 checksum in hexadecimal digits, because shorter values make a line of the
    /// record invalid.
    /// </summary>
    private static readonly string mOldMd5 = new('A', 32);
    private static readonly string mNewMd5 = new('B', 32);

    public VersionTests()
    {
        // The content must exist before PublishAndStart packs it. It becomes
        // "resources_some.assets", which the pattern for the login matches.
        WriteContent("resources/Some/some.txt", "some");
        WriteContent("publish.json", """{ "login": ["resources_some*"] }""");
        PublishAndStart();
    }

    private static string RecordFile => GlobalContext.appMgr.fileUpdatePath;

    [Fact]
    public void A_new_download_is_added_to_the_end_of_the_record_and_a_changed_one_replaces_its_line()
    {
        Versions.UpdateFileRecordInSd(CreateDownload("a", mOldMd5));
        Versions.UpdateFileRecordInSd(CreateDownload("b", mOldMd5));
        Assert.Equal($"a,{mOldMd5}\r\nb,{mOldMd5}\r\n", File.ReadAllText(RecordFile));

        Versions.UpdateFileRecordInSd(CreateDownload("a", mNewMd5));
        // The client has written the whole record anew, and then its lines end with "\n" only.
        Assert.Equal($"a,{mNewMd5}\nb,{mOldMd5}\n", File.ReadAllText(RecordFile));
    }

    [Fact]
    public void Invalid_lines_of_the_record_disappear_with_the_next_download()
    {
        // Only "good" has a valid line and also a file that isn't empty, so only its line may
        // survive.
        CreateDownload("good", mOldMd5);
        File.WriteAllText(CreateDownload("empty", mOldMd5).sdFilePath, "");
        // The file "missing" doesn't exist, and the game died while it wrote the last line.
        File.WriteAllText(
            RecordFile, $"good,{mOldMd5}\nmissing,{mOldMd5}\nempty,{mOldMd5}\none,two,three\nincomplete,AAAA");
        // End the running client and start it again, so that it reads the record from the disk.
        GlobalContext.Clean();
        PublishAndStart();

        Versions.UpdateFileRecordInSd(CreateDownload("next", mOldMd5));

        Assert.Equal($"good,{mOldMd5}\nnext,{mOldMd5}\n", File.ReadAllText(RecordFile));
    }

    [Fact]
    public void A_file_only_counts_as_downloaded_with_the_recorded_checksum()
    {
        Versions.UpdateFileRecordInSd(CreateDownload("a", mNewMd5));

        // The letter case of a checksum must not matter. The file's real content matches neither
        // checksum, so the recorded one decides.
        var sameContent = new VersionFile.FileInfoStruct { name = "a", md5 = mNewMd5.ToLowerInvariant() };
        var otherContent = new VersionFile.FileInfoStruct { name = "a", md5 = mOldMd5 };
        Assert.True(Versions.IsFileInSd(sameContent, isNeedCheckMD5: true));
        Assert.False(Versions.IsFileInSd(otherContent, isNeedCheckMD5: true));
    }

    [Fact]
    public void A_failed_download_is_missing_until_it_is_successful()
    {
        VersionFile.FileInfoStruct file = CreateDownload("a", mOldMd5);
        Versions.UpdateFileRecordInSd(file);

        // The client calls this method after a failed download.
        Versions.DeleteFileRecordInSd(file);
        // Removing the record also puts the file into the missing set, with its 5 bytes.
        Assert.Equal(1, Versions.GetMissingABsCount());
        Assert.Equal(FILE_SIZE, Versions.GetAfterUpdateSize());
        Assert.Equal("", File.ReadAllText(RecordFile));

        Versions.UpdateMissingResourceFile(file);
        Assert.Equal(0, Versions.GetMissingABsCount());
        Assert.Equal(0, Versions.GetAfterUpdateSize());
    }

    [Fact]
    public void A_failed_download_of_another_content_does_not_change_the_record()
    {
        Versions.UpdateFileRecordInSd(CreateDownload("a", mOldMd5));

        // The client calls this method after a failed download.
        Versions.DeleteFileRecordInSd(new VersionFile.FileInfoStruct { name = "a", md5 = mNewMd5 });

        // The record has checksum A and the failed file has B, so the earlier download stays
        // valid.
        Assert.Equal(0, Versions.GetMissingABsCount());
        Assert.Equal($"a,{mOldMd5}\r\n", File.ReadAllText(RecordFile));
    }

    [Fact]
    public void Background_files_are_sorted_by_their_grade_and_those_with_grade_0_come_last()
    {
        (string Name, int Grade)[] files = [("third", 3), ("last", 0), ("first", 1), ("last too", 0)];
        foreach ((string name, int grade) in files)
            Versions.AddMissingResourceFile(new VersionFile.FileInfoStruct { name = name, grade = grade });

        // The grades 3, 0, 1, 0 become 1, 3, 0, 0. Files of the same grade keep the order in which
        // they were added.
        Assert.Equal(["first", "third", "last", "last too"], Versions.GetAfterUpdateList().Select(file => file.name));
    }

    [Fact]
    public void Names_in_a_version_file_that_lead_to_other_folders_are_ignored_with_an_error()
    {
        string?[] names = ["../../prefs.json", "..", "sub/file", null, "good.assets"];
        var versionFile = new VersionFile
        {
            resources = [.. names.Select(name => new VersionFile.FileInfoStruct { name = name!, md5 = mOldMd5 })],
        };

        var files = Versions.GetDictsByVersionFiles(versionFile, isNeedCheckMd5: true);

        Assert.Equal(["good.assets"], files.Keys);
        // Four of the five names are refused, with one error each. Even "sub/file" is, although it
        // stays below the folder.
        Assert.Equal(names.Length - 1, Errors.Count);
    }

    /// <summary>The version file lists only "resources_some.assets". The client adds the bundle with the scripts.</summary>
    [Fact]
    public void The_script_bundle_is_loaded_before_the_login() =>
        Assert.Equal(["resources_some.assets", "lua.assets"], Versions.GetLoginPreloadList());

    /// <summary>Creates a file in the writable copy. Its content doesn't have the checksum.</summary>
    private static VersionFile.FileInfoStruct CreateDownload(string name, string md5)
    {
        // The name must be set before sdFilePath is used. The record isn't touched here; that is
        // up to the caller.
        var file = new VersionFile.FileInfoStruct { name = name, md5 = md5, size = FILE_SIZE };
        File.WriteAllText(file.sdFilePath, "hello");
        return file;
    }
}
