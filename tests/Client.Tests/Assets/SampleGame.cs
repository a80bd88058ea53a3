using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Packer;
using Kestrun.Server;
using Newtonsoft.Json.Linq;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;

namespace Kestrun.Tests.Assets;

/// <summary>
/// A game with few assets for tests of updates: its content, its web server, the installed package of version 1, and
/// the player's data folder.
/// </summary>
internal sealed class SampleGame : IDisposable
{
    /// <summary>The name of the object that the scripts create in the login scene.</summary>
    public const string LOGIN_WINDOW_NAME = "login window";
    /// <summary>The number of bundles "resources_part0.assets", "resources_part1.assets" and so on.</summary>
    public const int PART_COUNT = 6;
    /// <summary>The parts 0 to 3 have another content in version 2.</summary>
    public const int CHANGED_PART_COUNT = 4;

    private static readonly string mMainScript = $$"""
        function Kestrun.KxLuaCore.onEvent(id)
          if id == {{(int)KxEventType.OnLoginWindow}} then Engine.SceneObject('{{LOGIN_WINDOW_NAME}}') end
        end
        """;

    private readonly TestFolder mFolder = new();

    public SampleGame()
    {
        string sample = SampleContent.Folder;
        foreach (string table in Directory.GetFiles(Path.Combine(sample, "tables")))
            WriteContent($"tables/{Path.GetFileName(table)}", "{}");
        CommonHelper.CopyDir(
            Path.Combine(sample, "resources/Config/Msg"), Path.Combine(ContentFolder, "resources/Config/Msg"), clear: false);
        WriteVersion1Content();
        // The server needs a published folder, and the package needs the server's address: so publish twice.
        WriteContent("package/platform.txt", """{ "channelKey": "publish", "defaultServerSign": "1" }""");
        Publish(1);
        Server = new WebServer(Path.Combine(OutputFolder, Publisher.WEB)) { RecordsPaths = true };
        WriteContent("package/platform.txt", $$"""{ "channelKey": "publish", "serverKey": "{{Server.Address}}" }""");
        Publish(1);
    }

    public WebServer Server { get; }
    public string ContentFolder => Path.Combine(mFolder, "content");
    public string OutputFolder => Path.Combine(mFolder, "out");
    public string PackageFolder => Path.Combine(OutputFolder, Publisher.PACKAGE);
    public string DataFolder => Path.Combine(mFolder, "data");
    /// <summary>The folder for downloads.</summary>
    public string WritableFolder => Path.Combine(DataFolder, "persistent/StreamingAssets/Windows");

    public void WriteContent(string path, string text)
    {
        string file = Path.Combine(ContentFolder, path);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, text);
    }

    public void WriteVersion1Content()
    {
        WriteContent("resources/Config/config.txt", """{ "langId": "en" }""");
        WriteContent("scripts/Main.lua", mMainScript);
        WriteContent("resources/Old/old.txt", "old");
        for (int i = 0; i < PART_COUNT; i++)
            WriteContent($"resources/Part{i}/part.txt", $"part {i} of version 1");
    }

    /// <summary>
    /// Publishes the content. Version 1 becomes the installed package; all others are updates on the server.
    /// </summary>
    public void Publish(int version)
    {
        WriteContent("publish.json", $$"""
            {
              "resVersion": {{version}},
              "init": ["resources_config*"],
              "login": ["resources_part*"],
              "confidential": ["lua.assets", "resources_part0.assets"]
            }
            """);
        Assert.Empty(Publisher.Publish(ContentFolder, OutputFolder, isUpdate: version > 1).Problems);
    }

    /// <summary>
    /// Publishes version 2: the parts 0 to 3, the scripts and the configuration are changed, "new.txt" is added and
    /// "old.txt" is removed.
    /// </summary>
    public void PublishVersion2()
    {
        for (int i = 0; i < CHANGED_PART_COUNT; i++)
        {
            // Files of different sizes, the largest one of 300 KB.
            string filling = new('x', 100_000 * i);
            WriteContent($"resources/Part{i}/part.txt", $"{filling}part {i} of version 2");
        }
        WriteContent("resources/New/new.txt", "new");
        Directory.Delete(Path.Combine(ContentFolder, "resources/Old"), recursive: true);
        WriteContent("scripts/Main.lua", $"{mMainScript} return 2");
        WriteContent("resources/Config/config.txt", """{ "langId": "en", "news": 2 }""");
        Publish(2);
    }

    /// <summary>
    /// Lets the server offer version 1 as version 2. The archive also contains two files that don't belong into it.
    /// </summary>
    /// <param name="signedVersion">The version number in the publisher's signature.</param>
    public void PublishVersion1AsVersion2(ulong signedVersion)
    {
        byte[] versionFile = File.ReadAllBytes(Path.Combine(GetWebFolder(1), "version.txt"));
        string[] wrongFiles = ["files_updated.txt", "Resources/resources_part1.assets"];
        ServeVersion(2, versionFile, signedVersion, wrongFiles);
    }

    /// <summary>
    /// Lets the server offer a changed copy of version 1 as a newer version. It can contain faults that the packer
    /// would refuse.
    /// </summary>
    /// <param name="bundles">The contents of the changed bundles, by their names.</param>
    /// <param name="changeVersionFile">Changes the version file.</param>
    public void PublishAlteredVersion(
        int version, Dictionary<string, byte[]> bundles, Action<JObject>? changeVersionFile = null)
    {
        CommonHelper.CopyDir(GetWebFolder(1), GetWebFolder(version), clear: false);
        JObject versionFile = JObject.Parse(File.ReadAllText(Path.Combine(GetWebFolder(1), "version.txt")));
        // The changed bundles aren't enciphered.
        versionFile["conf"] = new JArray(versionFile["conf"]!.Where(name => !bundles.ContainsKey((string)name!)));
        foreach (JToken file in versionFile["lua"]!.Concat(versionFile["resources"]!))
        {
            if (!bundles.TryGetValue((string)file["name"]!, out byte[]? bytes))
                continue;
            string path = file.ToObject<VersionFile.FileInfoStruct>()!.localFilePath;
            File.WriteAllBytes(Path.Combine(GetWebFolder(version), path), bytes);
            file["md5"] = Convert.ToHexString(MD5.HashData(bytes));
            file["size"] = bytes.Length;
        }
        changeVersionFile?.Invoke(versionFile);
        ServeVersion(version, Encoding.UTF8.GetBytes(versionFile.ToString()), signedVersion: (ulong)version);
    }

    /// <summary>Returns the checksums of a published version by the files' relative paths.</summary>
    public Dictionary<string, string> ReadChecksums(int version)
    {
        string text = File.ReadAllText(Path.Combine(GetWebFolder(version), "version.txt"));
        VersionFile file = CommonHelper.GetVersionFile(text)!;
        return file.lua!.Concat(file.resources!).ToDictionary(record => record.localFilePath, record => record.md5);
    }

    /// <summary>
    /// Checks that each downloaded file is complete, so that its checksum is the one of version 1 or 2, and that the
    /// record of downloads has the same checksum.
    /// </summary>
    public void AssertFilesAreWhole()
    {
        Dictionary<string, string>[] versions = [ReadChecksums(1), ReadChecksums(2)];
        var downloads = new Dictionary<string, string>();
        foreach (string folder in (string[])["Lua", "Resources"])
        {
            foreach (string file in CommonHelper.GetAllFileFullPaths(Path.Combine(WritableFolder, folder)))
            {
                string name = Path.GetFileName(file);
                string md5 = Convert.ToHexString(MD5.HashData(File.ReadAllBytes(file)));
                Assert.Contains(versions, version => version.GetValueOrDefault($"{folder}/{name}") == md5);
                downloads[name] = md5;
            }
        }

        string record = Path.Combine(WritableFolder, "Updated/files_updated.txt");
        if (!File.Exists(record))
            return;
        foreach (string line in File.ReadAllLines(record))
        {
            string[] parts = line.Split(',');
            // The last line may be incomplete.
            if (parts.Length == 2 && parts[1].Length == 32)
                Assert.Equal(parts[1], downloads.GetValueOrDefault(parts[0]));
        }
    }

    private string GetWebFolder(int version) => Path.Combine(OutputFolder, Publisher.WEB, $"Resources/{version}/Windows");

    /// <summary>Lets the server offer a version as the newest one.</summary>
    /// <param name="otherFiles">The names of empty files to add to the archive with the version file.</param>
    private void ServeVersion(int version, byte[] versionFile, ulong signedVersion, params string[] otherFiles)
    {
        using var key = ECDsa.Create();
        key.ImportPkcs8PrivateKey(Convert.FromBase64String(File.ReadAllText(Path.Combine(OutputFolder, "update.key"))), out _);
        string versions = $$"""{ "appVersion": 1, "resVersion": {{version}} }""";
        Files.Replace(Path.Combine(OutputFolder, Publisher.WEB, "versions.json"), versions);
        Files.Replace(Path.Combine(GetWebFolder(version), "version.7z"), stream =>
        {
            var options = new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true };
            using var archive = new SevenZipWriter(stream, options);
            Add("version.txt", versionFile);
            Add(UpdateSignature.FILE_NAME, UpdateSignature.Create(key, signedVersion, versionFile));
            foreach (string name in otherFiles)
                Add(name, []);

            void Add(string name, byte[] bytes) => archive.Write(name, new MemoryStream(bytes), DateTime.UnixEpoch);
        });
    }

    public void Dispose()
    {
        Server.Dispose();
        mFolder.Dispose();
    }
}
