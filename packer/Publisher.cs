using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using SharpCompress.Common;
using SharpCompress.Writers.SevenZip;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Packer;

/// <summary>
/// Makes what players get out of the content: the package that they install, and the folder of the content server from
/// which installed games bring themselves up to date. Only what changed is written.
/// </summary>
/// <remarks>
/// The output holds "bundles" (as packed), "package", and "web" with a folder for each version.
/// </remarks>
public sealed class Publisher
{
    public const string PACKAGE = "package";
    public const string WEB = "web";

    private const string BUNDLES = "bundles";
    private const string LOOSE_FILES = "package";
    private const string PLATFORM_FILE = "platform.txt";
    private const string VERSION_FILE = "version.txt", PUBLISH_FILE = "publish.txt";
    private const string USUAL_CHANNEL = "publish";

    private readonly string mContent;
    private readonly string mOutput;
    private readonly PublishSettings mSettings;
    private readonly PublishKeys mKeys;
    private readonly CentralFiles mCentral;
    private readonly PublishIndex mIndex;

    private Publisher(string content, string output, PublishSettings settings, PublishKeys keys, CentralFiles central)
    {
        mContent = content;
        mOutput = output;
        mSettings = settings;
        mKeys = keys;
        mCentral = central;
        mIndex = PublishIndex.Load(output);
    }

    private string BundleFolder => Path.Combine(mOutput, BUNDLES);
    private string Web => Path.Combine(mOutput, WEB);
    private string VersionsFile => Path.Combine(Web, "versions.json");
    /// <summary>All that were ever published, by their numbers.</summary>
    private string Versions => Path.Combine(Web, "Resources");
    private string PackageFolder => Path.Combine(mOutput, PACKAGE, Platform);
    private static string Platform => ResourceHelper.GetPlatformFolderName(App.Platform);
    /// <summary>Under which games ask the central server.</summary>
    private string Channel =>
        (string?)ReadIfThere(Path.Combine(mContent, LOOSE_FILES, PLATFORM_FILE))?["channelKey"] ?? USUAL_CHANNEL;

    /// <param name="isUpdate">Leave the package alone: installed games shall fetch what is new.</param>
    /// <param name="keys">The folder of the keys; null for the output itself.</param>
    public static PackResult Publish(string content, string output, bool isUpdate = false, string? keys = null)
    {
        string settingsFile = Path.Combine(content, PublishSettings.FILE_NAME);
        using IDisposable own = OutputLock.Take(output);
        try
        {
            var settings = PublishSettings.Load(content);
            var central = new CentralFiles(content);
            JObject? installed = ReadIfThere(Path.Combine(output, PACKAGE, PLATFORM_FILE));
            PublishKeys found = isUpdate
                ? PublishKeys.FindFor(installed, output, keys ?? output)
                : PublishKeys.FindOrMake(output, keys ?? output);
            PackResult packed = ContentPacker.Pack(content, Path.Combine(output, BUNDLES));
            if (packed.Problems.Count > 0)
                return packed;
            PackProblem[] strangers = [.. settings.FindStrangers(content, packed.Bundles)];
            if (strangers.Length > 0)
                return PackResult.Refuse(strangers);
            var publisher = new Publisher(content, output, settings, found, central);
            List<string> warnings = [];
            if (isUpdate && installed is null)
                warnings.Add("there is no package here, so nobody knows whether installed games have these keys");
            if (!isUpdate && installed is not null && !settings.IsForThisMachine && !found.AreOf(installed))
                warnings.Add("the package that was here has other keys: games installed from it can't take this version as an update");
            if (!publisher.Channel.Contains(USUAL_CHANNEL, StringComparison.Ordinal))
                warnings.Add($"the \"channelKey\" in {LOOSE_FILES}/{PLATFORM_FILE} is \"{publisher.Channel}\": the desktop has no way to " +
                    $"that channel, and a game starts there only with a key that contains \"{USUAL_CHANNEL}\"");
            List<string> changed = publisher.Publish([.. packed.Bundles], isUpdate, warnings);
            return packed with
            {
                // What a refused update had packed goes out only now.
                Written = [.. packed.Written.Union(changed)],
                Warnings = [.. packed.Warnings, .. warnings.Select(text => new PackProblem(settingsFile, "", text))],
            };
        }
        catch (JsonException e)
        {
            return PackResult.Refuse(new PackProblem(settingsFile, "", e.Message));
        }
        catch (AssetException e)
        {
            return PackResult.Refuse(new PackProblem(e.File, e.Place, e.Problem));
        }
    }

    /// <returns>The bundles that are others than those that were published last.</returns>
    /// <exception cref="AssetException">Players who have the version's number would never get this content.</exception>
    private List<string> Publish(string[] bundles, bool isUpdate, List<string> warnings)
    {
        var changed = new List<string>();
        foreach (string bundle in bundles)
        {
            PublishedFile file = Describe(bundle);
            if (mIndex.Bundles.GetValueOrDefault(bundle)?.Md5 != file.Md5)
                changed.Add(bundle);
            mIndex.Bundles[bundle] = file;
        }
        VersionFile version = MakeVersionFile(bundles);
        string versionText = ToJson(version);
        if (isUpdate)
            CheckNumber(versionText, warnings);
        warnings.AddRange(new FirstWindows(ReadNeeds()).FindLate(version, mSettings));

        string folder = FolderOf(mSettings.ResVersion);
        WriteBundles(folder, version, _ => true);
        WriteText(Path.Combine(folder, VERSION_FILE), versionText);
        WriteArchive(Path.Combine(folder, "version.7z"), Encoding.UTF8.GetBytes(versionText));

        string channel = Channel;
        mCentral.WriteLists(Web, channel);
        bool isNews = WriteText(VersionsFile, ToJson(new
        {
            appVersion = mSettings.AppVersion,
            resVersion = mSettings.ResVersion,
        }));
        if (!isUpdate)
            WritePackage(version, versionText, isNews);
        mIndex.Save(mOutput);
        // Games fetch whatever it names as soon as it says so.
        if (mSettings.Address != "")
            mCentral.Announce(Web, channel, mSettings);
        return changed;
    }

    /// <summary>Players fetch a version once, by its number.</summary>
    private void CheckNumber(string versionText, List<string> warnings)
    {
        ulong inPackage = NumberIn(Path.Combine(PackageFolder, PUBLISH_FILE));
        // Where one was taken back, the newest isn't the highest.
        ulong newest = Directory.CreateDirectory(Versions).GetDirectories()
            .Select(folder => ulong.TryParse(folder.Name, out ulong number) ? number : 0).Append(inPackage).Max();
        ulong own = mSettings.ResVersion;
        if (IsOther(FolderOf(own)) || own == inPackage && IsOther(PackageFolder))
            throw new AssetException(Path.Combine(mContent, PublishSettings.FILE_NAME), "",
                $"version {own} is out already, with other content. Who has it would never get this: " +
                $"raise \"resVersion\" to {newest + 1}");
        if (own < newest)
            warnings.Add(
                $"version {newest} is out already, and who has it keeps it. Old content reaches everybody as version {newest + 1}");

        bool IsOther(string folder) =>
            Path.Combine(folder, VERSION_FILE) is var file && File.Exists(file) && File.ReadAllText(file) != versionText;
        static ulong NumberIn(string file) => (ulong?)ReadIfThere(file)?["resVersion"] ?? 0;
    }

    /// <param name="isNews">The newest version was another one. Installed games go by the date then.</param>
    private void WritePackage(VersionFile version, string versionText, bool isNews)
    {
        List<string> names = WriteBundles(
            PackageFolder, version, name => !PublishSettings.IsOneOf(name, mSettings.NotInPackage));
        isNews |= WriteText(Path.Combine(PackageFolder, VERSION_FILE), versionText);
        WriteText(Path.Combine(PackageFolder, "record.txt"), string.Join('\n', names));
        string publish = Path.Combine(PackageFolder, PUBLISH_FILE);
        PublishFile? last = File.Exists(publish) && !isNews
            ? JsonConvert.DeserializeObject<PublishFile>(File.ReadAllText(publish))
            : null;
        WriteText(publish, ToJson(new PublishFile
        {
            date = last?.date ?? DateTime.UtcNow.ToString("yyyy-MM-dd HH:mm:ss"),
            appVersion = mSettings.AppVersion,
            resVersion = mSettings.ResVersion,
            isAllResPacked = names.Count == version.lua!.Length + version.resources!.Length,
        }));
        CopyLooseFiles();
    }

    private VersionFile MakeVersionFile(string[] bundles) => new()
    {
        conf = PublishSettings.Choose(bundles, mSettings.Confidential),
        init_preload_list = PublishSettings.Choose(bundles, mSettings.Init),
        login_preload_list = PublishSettings.Choose(bundles, mSettings.Login),
        game_preload_list = PublishSettings.Choose(bundles, mSettings.Game),
        keep_game_preload_list = PublishSettings.Choose(bundles, mSettings.KeepGame),
        lua = [.. bundles.Where(IsScripts).Select(MakeRecord)],
        resources = [.. bundles.Where(name => !IsScripts(name)).Select(MakeRecord)],
    };

    private static bool IsScripts(string bundle) => bundle == Game.ResMgr.LUA_AB_NAME;

    private FileInfoStruct MakeRecord(string bundle)
    {
        PublishedFile file = mIndex.Bundles[bundle];
        var record = new FileInfoStruct
        {
            name = bundle,
            md5 = file.Md5,
            size = file.Size,
            confidential = file.Cipher != "",
        };
        if (!mSettings.Needed.TryGetValue(bundle, out Config.ResourceConfig? needed))
        {
            record.fileType = FileType.CORE;
            return record;
        }
        record.grade = needed.grade;
        record.fileType = (needed.scene ? FileType.SCENE : 0) | (needed.essential ? FileType.ESS : 0) |
            (needed.core ? FileType.CORE : 0);
        return record;
    }

    private PublishedFile Describe(string bundle)
    {
        var info = new FileInfo(Path.Combine(BundleFolder, bundle));
        string cipher = PublishSettings.IsOneOf(bundle, mSettings.Confidential) ? mKeys.CipherPrint : "";
        PublishedFile? known = mIndex.Bundles.GetValueOrDefault(bundle);
        var file = new PublishedFile(info.Length, info.LastWriteTimeUtc.Ticks, cipher, known?.Md5 ?? "");
        return file == known ? known : file with { Md5 = Convert.ToHexString(MD5.HashData(Read(bundle, cipher))) };
    }

    private byte[] Read(string bundle, string cipher)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(BundleFolder, bundle));
        if (cipher != "")
            new SimpleCipher(mKeys.Cipher).Encrypt(bytes);
        return bytes;
    }

    /// <summary>Brings a folder to hold these bundles and no others.</summary>
    private List<string> WriteBundles(string folder, VersionFile version, Func<string, bool> isWanted)
    {
        var names = new List<string>();
        foreach (FileInfoStruct record in version.lua!.Concat(version.resources!))
        {
            if (!isWanted(record.name))
                continue;
            names.Add(record.name);
            string place = Path.Combine(folder, record.localFilePath);
            string path = Path.GetRelativePath(mOutput, place);
            if (mIndex.Written.GetValueOrDefault(path) == record.md5 && File.Exists(place))
                continue;
            byte[] bytes = Read(record.name, mIndex.Bundles[record.name].Cipher);
            Files.Replace(place, bytes);
            mIndex.Written[path] = record.md5;
        }
        foreach (string kind in (string[])["Lua", "Resources"])
            foreach (string old in CommonHelper.GetAllFileFullPaths(Path.Combine(folder, kind)))
                if (!names.Contains(Path.GetFileName(old)))
                    File.Delete(old);
        return names;
    }

    private void WriteArchive(string file, byte[] version)
    {
        // A signature is another one each time, so it is known by what it was made of.
        byte[] source = [.. version, .. Encoding.UTF8.GetBytes($"{mSettings.ResVersion} {mKeys.PublicKey}")];
        string print = Convert.ToHexString(MD5.HashData(source));
        string path = Path.GetRelativePath(mOutput, file);
        if (mIndex.Written.GetValueOrDefault(path) == print && File.Exists(file))
            return;
        Files.Replace(file, stream =>
        {
            var options = new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true };
            using var archive = new SevenZipWriter(stream, options);
            archive.Write(VERSION_FILE, new MemoryStream(version), DateTime.UnixEpoch);
            byte[] signature = mKeys.Sign(mSettings.ResVersion, version);
            archive.Write(UpdateSignature.FILE_NAME, new MemoryStream(signature), DateTime.UnixEpoch);
        });
        mIndex.Written[path] = print;
    }

    private void CopyLooseFiles()
    {
        string from = Path.Combine(mContent, LOOSE_FILES);
        foreach (string file in CommonHelper.GetAllFileFullPaths(from))
        {
            string name = Path.GetRelativePath(from, file);
            var copy = new FileInfo(Path.Combine(mOutput, PACKAGE, name));
            if (name == PLATFORM_FILE)
            {
                JObject settings = JObject.Parse(File.ReadAllText(file));
                settings[CipherKeys.SIMPLE] = mKeys.Cipher;
                settings[CipherKeys.UPDATE] = mKeys.PublicKey;
                if (mSettings.Address != "")
                    settings["serverKey"] = mSettings.Address;
                WriteText(copy.FullName, settings.ToString());
            }
            else if (!copy.Exists || copy.LastWriteTimeUtc != File.GetLastWriteTimeUtc(file))
            {
                copy.Directory!.Create();
                File.Copy(file, copy.FullName, overwrite: true);
            }
        }
    }

    private string FolderOf(ulong version) => Path.Combine(Versions, $"{version}", Platform);

    /// <summary>The bundles that each one needs directly.</summary>
    private Dictionary<string, string[]> ReadNeeds()
    {
        using BundleFile manifest = BundleFile.Open(Path.Combine(BundleFolder, Game.ResMgr.AB_MANIFEST_NAME));
        string json = Encoding.UTF8.GetString(manifest.Read(Manifest.ASSET_NAME)!);
        return JsonConvert.DeserializeObject<Dictionary<string, string[]>>(json)!;
    }

    internal static JObject? ReadIfThere(string file)
    {
        if (!File.Exists(file))
            return null;
        TextFile.Check(file);
        return JsonAsset.Parse(file, File.ReadAllBytes(file));
    }

    /// <returns>Whether it was another one.</returns>
    internal static bool WriteText(string file, string text)
    {
        if (File.Exists(file) && File.ReadAllText(file) == text)
            return false;
        // A server may be reading it.
        Files.Replace(file, text);
        return true;
    }

    internal static string ToJson(object value) =>
        JsonConvert.SerializeObject(value, Formatting.Indented).ReplaceLineEndings("\n");
}
