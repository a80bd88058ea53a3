using System.Text;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;

namespace Kestrun.Tests.Assets;

public sealed class FileHelperTests : IDisposable
{
    private readonly TestFolder mFolder = new();

    [Theory]
    [InlineData("a/b", "a", "b")]
    [InlineData("a/b", "a/", "b")]
    [InlineData("b", "", "b")]
    [InlineData("a/", "a", "")]
    [InlineData("a/b", "a", null, "b")]
    [InlineData("a//b", "a/", "/b")]
    public void Parts_of_paths_are_joined(string path, params string?[] parts) =>
        Assert.Equal(path, CommonHelper.PathCombine(parts));

    [Theory]
    [InlineData("a/b/", true, "")]
    [InlineData(@"x\y\name.txt", false, "name")]
    [InlineData(@"x\y\name.txt", true, "name.txt")]
    [InlineData("name.", false, "")]
    [InlineData("a.b/name", false, "name")]
    public void A_file_name_is_what_follows_the_last_separator(string path, bool includeExt, string name) =>
        Assert.Equal(name, CommonHelper.GetFileName(path, includeExt));

    [Theory]
    [InlineData("Resources/a.assets", true)]
    [InlineData("a..b", true)]
    [InlineData("../a", false)]
    [InlineData("a/../../b", false)]
    [InlineData(@"a\..\..\b", false)]
    [InlineData("/etc/passwd", false)]
    [InlineData("C:/a", false)]
    [InlineData("", false)]
    public void Names_from_outside_can_not_lead_out_of_their_folder(string name, bool isGood)
    {
        if (isGood)
            Assert.Equal($"{mFolder}/{name}", CommonHelper.GetPathBelow(mFolder, name));
        else
            Assert.Throws<InvalidDataException>(() => CommonHelper.GetPathBelow(mFolder, name));
    }

    [Fact]
    public void Folders_are_walked_copied_and_emptied()
    {
        mFolder.Write("from/a.txt", "a");
        mFolder.Write("from/sub/b.txt", "b");
        mFolder.Write("from/sub/c.bin", "c");
        string from = Path.Combine(mFolder, "from");
        string to = Path.Combine(mFolder, "to");
        Assert.Equal(["/a.txt", "/sub/b.txt"], CommonHelper.GetAllFiles(from, ".txt"));
        mFolder.Write("to/old.txt", "old");
        CommonHelper.CopyDir(from, to, clear: true);
        Assert.Equal(["/a.txt", "/sub/b.txt", "/sub/c.bin"], CommonHelper.GetAllFiles(to, ""));
        Assert.True(CommonHelper.ClearDirectory(to, false));
        Assert.Empty(Directory.EnumerateFileSystemEntries(to));
        Assert.True(CommonHelper.DeleteDirectory(to, 1));
        Assert.True(CommonHelper.ClearDirectory(to, true) && Directory.Exists(to));
    }

    [Fact]
    public void Texts_are_read_back_from_paths_and_addresses_with_their_checksum()
    {
        string file = Path.Combine(mFolder, "täxt 5%20 #1.txt");
        CommonHelper.WriteTxtFile(file, "grün");
        string address = CommonHelper.GetLocalFileWWWURL(file);
        Assert.Equal("grün", CommonHelper.ReadTxtFile(file));
        Assert.Equal("grün", CommonHelper.ReadTxtFile(address));
        byte[] bytes = CommonHelper.ReadBinFile(address)!;
        Assert.Equal(Encoding.UTF8.Preamble.Length + 5, bytes.Length);
        Assert.Equal(CommonHelper.GetMD5Code(bytes, bytes.Length), CommonHelper.GetFileMD5(file));
        Assert.Equal("900150983CD24FB0D6963F7D28E17F72", CommonHelper.GetMD5Code("abcd"u8.ToArray(), 3));
        Assert.Null(CommonHelper.GetFileMD5(file + "?"));
        Assert.Equal("", CommonHelper.ReadTxtFile(file + "?"));
        Assert.Equal("", CommonHelper.ReadTxtFile("jar:file://some.kind/of/address"));
    }

    [Fact]
    public void An_archive_is_unpacked_with_its_folders_but_never_beside_them()
    {
        string good = Pack("good.7z", ("a.txt", "a"), ("sub/b.txt", "b"));
        string output = Path.Combine(mFolder, "out");
        Directory.CreateDirectory(output);
        Assert.Equal(0, CommonHelper.KxExtract7z(good, output));
        Assert.Equal("b", File.ReadAllText(Path.Combine(output, "sub/b.txt")));

        string bad = Pack("bad.7z", ("../beside.txt", "x"));
        Assert.NotEqual(0, CommonHelper.KxExtract7z(bad, output));
        Assert.False(File.Exists(Path.Combine(mFolder, "beside.txt")));
        mFolder.Write("broken.7z", "no archive");
        Assert.NotEqual(0, CommonHelper.KxExtract7z(Path.Combine(mFolder, "broken.7z"), output));
    }

    [Fact]
    public void What_is_packed_comes_out_the_same()
    {
        string text = string.Concat(Enumerable.Repeat("over and over ", 1000));
        mFolder.Write("plain", text);
        (string plain, string packed, string again) =
            (Path.Combine(mFolder, "plain"), Path.Combine(mFolder, "packed"), Path.Combine(mFolder, "again"));
        Assert.Equal(0, CommonHelper.KxLzmaEncode(plain, packed));
        Assert.InRange(new FileInfo(packed).Length, 1, text.Length / 10);
        Assert.Equal(0, CommonHelper.KxLzmaDecode(packed, again, out float progress));
        Assert.Equal(1, progress);
        Assert.Equal(text, File.ReadAllText(again));
    }

    [Theory]
    [InlineData(1)]
    [InlineData(4)]
    [InlineData(31)]
    [InlineData(33)]
    [InlineData(200_001)]
    public void What_is_enciphered_comes_back_with_the_same_key_only(int length)
    {
        byte[] plain = [.. Enumerable.Range(0, length).Select(i => (byte)(i * 7))];
        byte[] data = [.. plain];
        new SimpleCipher("key").Encrypt(data);
        Assert.NotEqual(plain, data);
        byte[] other = [.. data];
        new SimpleCipher("other key").Decrypt(other);
        Assert.NotEqual(plain, other);
        new SimpleCipher("key").Decrypt(data);
        Assert.Equal(plain, data);

        byte[] key = "0123456789abcdef"u8.ToArray();
        byte[] hidden = CryptHelper.XXTEA.Encrypt(plain, key);
        Assert.Equal((length + 3) / 4 * 4 + 4, hidden.Length);
        Assert.Equal(plain, CryptHelper.XXTEA.Decrypt(hidden, key));
    }

    [Fact]
    public void XXTEA_is_the_published_cipher()
    {
        uint[] words = CryptHelper.XXTEA.Encrypt([0u, 0u], [0u, 0u, 0u, 0u]);
        Assert.Equal([0x053704ABu, 0x575D8C80u], words);
    }

    public void Dispose() => mFolder.Dispose();

    private string Pack(string name, params (string Path, string Text)[] files)
    {
        string file = Path.Combine(mFolder, name);
        using FileStream stream = File.Create(file);
        using var archive = new SevenZipWriter(stream, new SevenZipWriterOptions(CompressionType.LZMA));
        foreach ((string path, string text) in files)
            archive.Write(path, new MemoryStream(Encoding.UTF8.GetBytes(text)), null);
        return file;
    }
}
