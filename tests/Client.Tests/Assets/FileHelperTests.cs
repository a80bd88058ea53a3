/*
 * Checks the helpers for paths, files, checksums, archives and compression in CommonHelper, and
 * the ciphers SimpleCipher and CryptHelper.XXTEA. Tests that need files create them below mFolder,
 * with GetPath turning a relative name into a full path. CreateArchive and CreateData build the
 * input for the archive and cipher tests. The native-style functions report success as 0, so the
 * tests compare their return values as well as the resulting files.
 */
using System.Text;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;

namespace Kestrun.Tests.Assets;

/// <summary>Paths, files, folders, archives and ciphers.</summary>
public sealed class FileHelperTests : IDisposable
{
    /// <summary>
    /// xUnit creates an instance of the class for each test case, so no case sees the files of
    /// another one. The object converts to its path where a string is expected.
    /// </summary>
    private readonly TestFolder mFolder = new();

    /// <summary>
    /// A separator is added only if the text so far is neither empty nor ends with one. The start
    /// of the next part isn't examined, so "a/" and "/b" give two separators. An empty last part
    /// still leaves "a/", and null adds nothing.
    /// </summary>
    [Theory]
    [InlineData("a/b", "a", "b")]
    [InlineData("a/b", "a/", "b")]
    [InlineData("b", "", "b")]
    [InlineData("a/", "a", "")]
    [InlineData("a/b", "a", null, "b")]
    [InlineData("a//b", "a/", "/b")]
    public void Parts_of_a_path_are_joined_with_a_separator(string expected, params string?[] parts) =>
        Assert.Equal(expected, CommonHelper.PathCombine(parts));

    /// <summary>
    /// Both kinds of slash separate folders, and a path that ends with one has an empty name. A dot
    /// in a folder name doesn't start an extension.
    /// </summary>
    [Theory]
    [InlineData("a/b/", true, "")]
    [InlineData(@"x\y\name.txt", false, "name")]
    [InlineData(@"x\y\name.txt", true, "name.txt")]
    [InlineData("name.", false, "")]
    [InlineData("a.b/name", false, "name")]
    public void A_file_name_is_the_part_after_the_last_separator(string path, bool includeExt, string expected) =>
        Assert.Equal(expected, CommonHelper.GetFileName(path, includeExt));

    /// <summary>
    /// The dots in "a..b" belong to a name, so searching the text for ".." would refuse too much.
    /// </summary>
    [Theory]
    [InlineData("Resources/a.assets")]
    [InlineData("a..b")]
    public void A_relative_name_is_accepted_below_a_folder(string name) =>
        Assert.Equal($"{mFolder}/{name}", CommonHelper.GetPathBelow(mFolder, name));

    /// <summary>
    /// In "a/../../b", the first ".." only leads back to the folder and the second one leaves it.
    /// Backslashes and drive letters are refused on every platform, even where they are legal in
    /// file names.
    /// </summary>
    [Theory]
    [InlineData("../a")]
    [InlineData("a/../../b")]
    [InlineData(@"a\..\..\b")]
    [InlineData("/etc/passwd")]
    [InlineData("C:/a")]
    [InlineData("")]
    public void A_name_that_is_empty_or_leads_out_of_its_folder_is_refused(string name) =>
        Assert.Throws<InvalidDataException>(() => CommonHelper.GetPathBelow(mFolder, name));

    [Fact]
    public void Files_are_found_by_the_end_of_their_name_also_in_subfolders()
    {
        mFolder.Write("from/a.txt", "a");
        mFolder.Write("from/sub/b.txt", "b");
        mFolder.Write("from/sub/c.bin", "c");

        // The results are relative to the searched folder and start with a slash. The comparison
        // includes their order.
        Assert.Equal(["/a.txt", "/sub/b.txt"], CommonHelper.GetAllFiles(GetPath("from"), ".txt"));
    }

    [Fact]
    public void A_folder_is_copied_with_its_subfolders_in_place_of_the_old_content()
    {
        mFolder.Write("from/a.txt", "a");
        mFolder.Write("from/sub/b.txt", "b");
        mFolder.Write("to/old.txt", "old");

        CommonHelper.CopyDir(GetPath("from"), GetPath("to"), clear: true);

        // An empty ending matches every file, so a leftover old.txt would appear here.
        Assert.Equal(["/a.txt", "/sub/b.txt"], CommonHelper.GetAllFiles(GetPath("to"), ""));
    }

    [Fact]
    public void A_folder_is_emptied_deleted_and_created_again()
    {
        mFolder.Write("folder/sub/a.txt", "a");
        string folder = GetPath("folder");

        Assert.True(CommonHelper.ClearDirectory(folder, makeSureExists: false));
        // Enumerating throws if the folder is missing, so this also shows that only its content
        // was deleted.
        Assert.Empty(Directory.EnumerateFileSystemEntries(folder));

        Assert.True(CommonHelper.DeleteDirectory(folder, tryCount: 1));
        Assert.False(Directory.Exists(folder));

        Assert.True(CommonHelper.ClearDirectory(folder, makeSureExists: true));
        Assert.True(Directory.Exists(folder));
    }

    [Fact]
    public void A_text_can_be_read_from_its_path_and_from_its_URL()
    {
        // These characters have to be escaped in a URL: an unescaped # would begin a fragment, and
        // a literal %20 would be read as a space.
        string file = GetPath("täxt 5%20 #1.txt");

        CommonHelper.WriteTxtFile(file, "grün");

        Assert.Equal("grün", CommonHelper.ReadTxtFile(file));
        Assert.Equal("grün", CommonHelper.ReadTxtFile(CommonHelper.GetLocalFileWWWURL(file)));
        // The byte order mark at the beginning tells other programs that the text is UTF-8.
        byte[] expectedBytes = [.. Encoding.UTF8.Preamble, .. Encoding.UTF8.GetBytes("grün")];
        // ReadBinFile returns the mark with the other bytes, whereas ReadTxtFile has left it out
        // above.
        Assert.Equal(expectedBytes, CommonHelper.ReadBinFile(file));
    }

    [Fact]
    public void A_checksum_covers_the_given_number_of_bytes()
    {
        const string MD5_OF_ABC = "900150983CD24FB0D6963F7D28E17F72";
        mFolder.Write("abc.txt", "abc");

        // The length 3 excludes the "d", so both calls hash the same bytes.
        Assert.Equal(MD5_OF_ABC, CommonHelper.GetMD5Code("abcd"u8.ToArray(), 3));
        Assert.Equal(MD5_OF_ABC, CommonHelper.GetFileMD5(GetPath("abc.txt")));
    }

    [Fact]
    public void A_missing_file_gives_no_checksum_and_an_empty_text()
    {
        Assert.Null(CommonHelper.GetFileMD5(GetPath("missing")));
        Assert.Equal("", CommonHelper.ReadTxtFile(GetPath("missing")));
        // Such an address leads into an Android package, which this client can't read.
        Assert.Equal("", CommonHelper.ReadTxtFile("jar:file://some.kind/of/address"));
    }

    [Fact]
    public void An_archive_is_unpacked_with_its_folders()
    {
        string archive = CreateArchive("good.7z", ("a.txt", "a"), ("sub/b.txt", "b"));
        Directory.CreateDirectory(GetPath("out"));

        Assert.Equal(0, CommonHelper.KxExtract7z(archive, GetPath("out")));

        Assert.Equal("a", File.ReadAllText(GetPath("out/a.txt")));
        Assert.Equal("b", File.ReadAllText(GetPath("out/sub/b.txt")));
    }

    [Fact]
    public void An_archive_can_not_write_files_outside_the_folder()
    {
        // Extracted into "out", this entry would end up directly in mFolder, where the last
        // assertion looks for it.
        string archive = CreateArchive("bad.7z", ("../beside.txt", "x"));
        Directory.CreateDirectory(GetPath("out"));

        Assert.NotEqual(0, CommonHelper.KxExtract7z(archive, GetPath("out")));

        Assert.False(File.Exists(GetPath("beside.txt")));
    }

    [Fact]
    public void A_damaged_archive_gives_an_error_code()
    {
        mFolder.Write("broken.7z", "no archive");

        Assert.NotEqual(0, CommonHelper.KxExtract7z(GetPath("broken.7z"), mFolder));
    }

    [Fact]
    public void A_compressed_file_is_smaller_and_unpacks_to_the_same_content()
    {
        string text = string.Concat(Enumerable.Repeat("over and over ", 1000));
        mFolder.Write("plain", text);

        Assert.Equal(0, CommonHelper.KxLzmaEncode(GetPath("plain"), GetPath("packed")));
        // The text has 14 * 1000 = 14000 bytes, so at most 1400 may remain. The lower bound of 1
        // rules out an empty file.
        Assert.InRange(new FileInfo(GetPath("packed")).Length, 1, text.Length / 10);

        Assert.Equal(0, CommonHelper.KxLzmaDecode(GetPath("packed"), GetPath("unpacked"), out float progress));
        Assert.Equal(1, progress);
        Assert.Equal(text, File.ReadAllText(GetPath("unpacked")));
    }

    /// <summary>The cipher treats the first 32 bytes in another way than the rest.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(31)]
    [InlineData(33)]
    [InlineData(200_001)]
    public void Data_can_only_be_deciphered_with_the_key_that_enciphered_it(int length)
    {
        byte[] plain = CreateData(length);
        // Encrypt and Decrypt change the array that they get, so each step works on a copy and the
        // plain data stays available for comparison.
        byte[] enciphered = [.. plain];
        new SimpleCipher("key").Encrypt(enciphered);
        Assert.NotEqual(plain, enciphered);

        byte[] withOtherKey = [.. enciphered];
        new SimpleCipher("other key").Decrypt(withOtherKey);
        Assert.NotEqual(plain, withOtherKey);

        byte[] withSameKey = [.. enciphered];
        new SimpleCipher("key").Decrypt(withSameKey);
        Assert.Equal(plain, withSameKey);
    }

    /// <summary>XXTEA enciphers whole words of 4 bytes, and adds the length as another word.</summary>
    [Theory]
    [InlineData(1, 4 + 4)]
    [InlineData(4, 4 + 4)]
    [InlineData(33, 36 + 4)]
    public void XXTEA_restores_data_of_any_length(int length, int encipheredLength)
    {
        byte[] key = "0123456789abcdef"u8.ToArray();
        byte[] plain = CreateData(length);

        byte[] enciphered = CryptHelper.XXTEA.Encrypt(plain, key);

        // For example, 33 bytes fill 9 words, the last one padded, which makes 36 bytes, and the
        // length adds 4. Even a single byte gives the two words that XXTEA needs at least.
        Assert.Equal(encipheredLength, enciphered.Length);
        Assert.Equal(plain, CryptHelper.XXTEA.Decrypt(enciphered, key));
    }

    [Fact]
    public void XXTEA_gives_the_result_of_the_published_test_case()
    {
        // The overload for words adds no length, so two words give two words.
        uint[] words = CryptHelper.XXTEA.Encrypt([0u, 0u], [0u, 0u, 0u, 0u]);

        Assert.Equal([0x053704ABu, 0x575D8C80u], words);
    }

    public void Dispose() => mFolder.Dispose();

    /// <summary>
    /// The name has to be relative, because Path.Combine drops the folder in front of a rooted
    /// path.
    /// </summary>
    private string GetPath(string name) => Path.Combine(mFolder, name);

    /// <summary>
    /// The values wrap around at 256, for example 37 * 7 = 259 becomes 3. They are the same in each
    /// run, so a failure can be repeated.
    /// </summary>
    private static byte[] CreateData(int length) => [.. Enumerable.Range(0, length).Select(i => (byte)(i * 7))];

    private string CreateArchive(string name, params (string Path, string Text)[] files)
    {
        string archivePath = GetPath(name);
        using FileStream stream = File.Create(archivePath);
        // Disposal runs in reverse order: the archive is finished while its stream is still open,
        // and both are closed before the caller gets the path.
        using var archive = new SevenZipWriter(stream, new SevenZipWriterOptions(CompressionType.LZMA));
        foreach ((string path, string text) in files)
            archive.Write(path, new MemoryStream(Encoding.UTF8.GetBytes(text)), null);
        return archivePath;
    }
}
