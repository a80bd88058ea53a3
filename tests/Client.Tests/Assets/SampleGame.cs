using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Packer;
using Kestrun.Server;
using Newtonsoft.Json.Linq;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;

namespace Kestrun.Tests.Assets;

/// <summary>A game with few assets, installed in version 1, with its server and a player's data folder.</summary>
internal sealed class SampleGame : IDisposable
{
    /// <summary>Stands in the login scene once the scripts have heard of it.</summary>
    public const string WINDOW = "login window";
    private static readonly string mMain =
        $"function Kestrun.KxLuaCore.onEvent(id) if id == {(int)KxEventType.OnLoginWindow} then Engine.SceneObject('{WINDOW}') end end";

    private readonly TestFolder mFolder = new();

    public SampleGame()
    {
        string sample = SampleContent.Folder;
        foreach (string table in Directory.GetFiles(Path.Combine(sample, "tables")))
            Put($"tables/{Path.GetFileName(table)}", "{}");
        CommonHelper.CopyDir(
            Path.Combine(sample, "resources/Config/Msg"), Path.Combine(Content, "resources/Config/Msg"), false);
        PutVersion1();
        Put("package/platform.txt", """{ "channelKey": "publish", "defaultServerSign": "1" }""");
        Publish(1);

        Server = new WebServer(Path.Combine(Output, Publisher.WEB)) { KeepsAsked = true };
        Put("package/platform.txt", new JObject
        {
            ["channelKey"] = "publish",
            ["serverKey"] = Server.Address,
        }.ToString());
        Publish(1);
    }

    public WebServer Server { get; }
    public string Content => Path.Combine(mFolder, "content");
    public string Output => Path.Combine(mFolder, "out");
    public string Package => Path.Combine(Output, Publisher.PACKAGE);
    public string Data => Path.Combine(mFolder, "data");
    /// <summary>What updates fill.</summary>
    public string Writable => Path.Combine(Data, "persistent/StreamingAssets/Windows");

    public void Put(string path, string text)
    {
        string file = Path.Combine(Content, path);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, text);
    }

    /// <summary>Brings the content to what is installed, or back to it.</summary>
    public void PutVersion1()
    {
        Put("resources/Config/config.txt", """{ "langId": "en" }""");
        Put("scripts/Main.lua", mMain);
        Put("resources/Old/old.txt", "old");
        for (int i = 0; i < 6; i++)
            Put($"resources/Part{i}/part.txt", $"part {i} of version 1");
    }

    /// <summary>Version 1 is installed; others only reach the server.</summary>
    public void Publish(int version)
    {
        Put("publish.json", $$"""
            {
              "resVersion": {{version}},
              "init": ["resources_config*"],
              "login": ["resources_part*"],
              "confidential": ["lua.assets", "resources_part0.assets"]
            }
            """);
        Assert.Empty(Publisher.Publish(Content, Output, isUpdate: version > 1).Problems);
    }

    /// <summary>Version 2: some files are changed, one is new and one is gone.</summary>
    public void PublishUpdate()
    {
        for (int i = 0; i < 4; i++)
            Put($"resources/Part{i}/part.txt", new string('x', 100_000 * i) + $"part {i} of version 2");
        Put("resources/New/new.txt", "new");
        Directory.Delete(Path.Combine(Content, "resources/Old"), recursive: true);
        Put("scripts/Main.lua", $"{mMain} return 2");
        Put("resources/Config/config.txt", """{ "langId": "en", "news": 2 }""");
        Publish(2);
    }

    /// <summary>
    /// Has the server give out version 1 as version 2, with files beside it that no version archive holds.
    /// </summary>
    /// <param name="signedVersion">Which version the publisher's signature is for.</param>
    public void ForgeUpdate(ulong signedVersion) => GiveOut(2, File.ReadAllBytes(Path.Combine(WebFolder(1), "version.txt")),
        signedVersion, "files_updated.txt", "Resources/resources_part1.assets");

    /// <summary>Has the server give out version 1 as a newer one, in which something is as no packer would make it.</summary>
    /// <param name="bundles">In place of its own.</param>
    /// <param name="change">For the version file.</param>
    public void ForgeVersion(int version, Dictionary<string, byte[]> bundles, Action<JObject>? change = null)
    {
        CommonHelper.CopyDir(WebFolder(1), WebFolder(version), false);
        JObject list = JObject.Parse(File.ReadAllText(Path.Combine(WebFolder(1), "version.txt")));
        list["conf"] = new JArray(list["conf"]!.Where(name => !bundles.ContainsKey((string)name!)));
        foreach (JToken file in list["lua"]!.Concat(list["resources"]!))
        {
            if (!bundles.TryGetValue((string)file["name"]!, out byte[]? bytes))
                continue;
            string path = file.ToObject<VersionFile.FileInfoStruct>()!.localFilePath;
            File.WriteAllBytes(Path.Combine(WebFolder(version), path), bytes);
            (file["md5"], file["size"]) = (Convert.ToHexString(MD5.HashData(bytes)), bytes.Length);
        }
        change?.Invoke(list);
        GiveOut(version, Encoding.UTF8.GetBytes(list.ToString()), (ulong)version);
    }

    /// <summary>The files that the server's newest version wants, by path.</summary>
    public Dictionary<string, string> ReadVersion(int version)
    {
        string text = File.ReadAllText(Path.Combine(Output, Publisher.WEB, $"Resources/{version}/Windows/version.txt"));
        VersionFile file = CommonHelper.GetVersionFile(text)!;
        return file.lua!.Concat(file.resources!).ToDictionary(record => record.localFilePath, record => record.md5);
    }

    /// <summary>
    /// Every file in its place is one of the two versions, whole; and whatever the record names is here as it says.
    /// </summary>
    public void CheckWhole()
    {
        Dictionary<string, string>[] versions = [ReadVersion(1), ReadVersion(2)];
        var found = new Dictionary<string, string>();
        foreach (string kind in (string[])["Lua", "Resources"])
            foreach (string file in CommonHelper.GetAllFileFullPaths(Path.Combine(Writable, kind)))
            {
                string md5 = Convert.ToHexString(MD5.HashData(File.ReadAllBytes(file)));
                Assert.Contains(versions, v => v.GetValueOrDefault($"{kind}/{Path.GetFileName(file)}") == md5);
                found[Path.GetFileName(file)] = md5;
            }
        string record = Path.Combine(Writable, "Updated/files_updated.txt");
        foreach (string line in File.Exists(record) ? File.ReadAllLines(record) : [])
            if (line.Split(',') is [var name, { Length: 32 } md5])
                Assert.Equal(md5, found.GetValueOrDefault(name));
    }

    private string WebFolder(int version) => Path.Combine(Output, Publisher.WEB, $"Resources/{version}/Windows");

    /// <param name="others">Empty files that come along.</param>
    private void GiveOut(int version, byte[] list, ulong signedVersion, params string[] others)
    {
        using var key = ECDsa.Create();
        key.ImportPkcs8PrivateKey(Convert.FromBase64String(File.ReadAllText(Path.Combine(Output, "update.key"))), out _);
        Files.Replace(Path.Combine(Output, Publisher.WEB, "versions.json"), $$"""{ "appVersion": 1, "resVersion": {{version}} }""");
        Files.Replace(Path.Combine(WebFolder(version), "version.7z"), stream =>
        {
            var options = new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true };
            using var archive = new SevenZipWriter(stream, options);
            Add("version.txt", list);
            Add(UpdateSignature.FILE_NAME, UpdateSignature.Make(key, signedVersion, list));
            foreach (string name in others)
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
