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
/// Creates the files for players: the package that they install, and the web folder from which installed games download
/// updates. Only changed files are written.
/// </summary>
/// <remarks>
/// The output folder contains "bundles" (as packed), "package", and "web" with a folder for each version.
/// </remarks>
public sealed class Publisher
{
    public const string PACKAGE = "package";
    public const string WEB = "web";

    private const string BUNDLES = "bundles";
    private const string LOOSE_FILES = "package";
    private const string PLATFORM_FILE = "platform.txt";
    private const string VERSION_FILE = "version.txt", PUBLISH_FILE = "publish.txt";
    private const string DEFAULT_CHANNEL = "publish";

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
    private string WebFolder => Path.Combine(mOutput, WEB);
    private string VersionsFile => Path.Combine(WebFolder, "versions.json");
    /// <summary>The folder that contains all published versions, each in a folder with its number.</summary>
    private string VersionsFolder => Path.Combine(WebFolder, "Resources");
    private string PackageFolder => Path.Combine(mOutput, PACKAGE, Platform);
    private static string Platform => ResourceHelper.GetPlatformFolderName(App.Platform);
    /// <summary>The channel key, which games use when they request files from the central web server.</summary>
    private string Channel =>
        (string?)ReadJsonIfExists(Path.Combine(mContent, LOOSE_FILES, PLATFORM_FILE))?["channelKey"] ?? DEFAULT_CHANNEL;

    /// <summary>
    /// Packs the content and creates the files for players. If another packer uses the output folder, waits until it has
    /// finished.
    /// </summary>
    /// <param name="isUpdate">
    /// True to leave the package as it is, because installed games will download the new version.
    /// </param>
    /// <param name="keys">The folder of the keys; null for the output folder.</param>
    public static PackResult Publish(string content, string output, bool isUpdate = false, string? keys = null)
    {
        string settingsFile = Path.Combine(content, PublishSettings.FILE_NAME);
        using IDisposable outputLock = OutputLock.Acquire(output);
        try
        {
            var settings = PublishSettings.Load(content);
            var central = new CentralFiles(content);
            // The last package has the keys that installed games use.
            JObject? installed = ReadJsonIfExists(Path.Combine(output, PACKAGE, PLATFORM_FILE));
            PublishKeys publishKeys = isUpdate
                ? PublishKeys.ReadForInstalledGames(installed, output, keys ?? output)
                : PublishKeys.ReadOrCreate(output, keys ?? output);

            PackResult packed = ContentPacker.Pack(content, Path.Combine(output, BUNDLES));
            if (packed.Problems.Count > 0)
                return packed;
            List<PackProblem> problems = [.. settings.FindUnknownBundles(content, packed.Bundles)];
            PackProblem? missingLogin = settings.CheckLoginBundle(content, packed.Bundles);
            if (missingLogin is not null)
                problems.Add(missingLogin);
            if (problems.Count > 0)
                return PackResult.FromProblems(problems);

            var publisher = new Publisher(content, output, settings, publishKeys, central);
            List<string> warnings = [];
            if (isUpdate && installed is null)
                warnings.Add("there is no package in the output folder, so the keys can't be compared with those of installed games");
            if (!isUpdate && installed is not null && !settings.IsLocalOnly && !publishKeys.MatchInstalledGames(installed))
                warnings.Add("the previous package had other keys, so games installed from it can't use this version as an update");
            if (!publisher.Channel.Contains(DEFAULT_CHANNEL, StringComparison.Ordinal))
                warnings.Add($"the \"channelKey\" in {LOOSE_FILES}/{PLATFORM_FILE} is \"{publisher.Channel}\", but the game only starts " +
                    $"on desktop computers if it contains \"{DEFAULT_CHANNEL}\"");
            List<string> changed = publisher.Publish([.. packed.Bundles], isUpdate, warnings);
            return packed with
            {
                // Include the bundles that were packed for a refused update, because they are published only now.
                Written = [.. packed.Written.Union(changed)],
                Warnings = [.. packed.Warnings, .. warnings.Select(text => new PackProblem(settingsFile, "", text))],
            };
        }
        catch (JsonException e)
        {
            return PackResult.FromProblems(new PackProblem(settingsFile, "", e.Message));
        }
        catch (AssetException e)
        {
            return PackResult.FromProblems(new PackProblem(e.File, e.Place, e.Problem));
        }
    }

    /// <summary>Creates the files for players from the packed bundles.</summary>
    /// <returns>The bundles that differ from those that were last published.</returns>
    /// <exception cref="AssetException">
    /// The version's number was already published with other content. Players who have it would never download this
    /// content.
    /// </exception>
    private List<string> Publish(string[] bundles, bool isUpdate, List<string> warnings)
    {
        var changed = new List<string>();
        foreach (string bundle in bundles)
        {
            PublishedFile file = DescribeBundle(bundle);
            if (mIndex.Bundles.GetValueOrDefault(bundle)?.Md5 != file.Md5)
                changed.Add(bundle);
            mIndex.Bundles[bundle] = file;
        }
        VersionFile version = CreateVersionFile(bundles);
        string versionText = ToJson(version);
        if (isUpdate)
            CheckVersionNumber(versionText, warnings);
        warnings.AddRange(new LateBundleFinder(ReadBundleNeeds()).GetLateBundleWarnings(version, mSettings));

        string folder = GetVersionFolder(mSettings.ResVersion);
        WriteBundles(folder, version, isWanted: _ => true);
        WriteIfChanged(Path.Combine(folder, VERSION_FILE), versionText);
        WriteArchive(Path.Combine(folder, "version.7z"), Encoding.UTF8.GetBytes(versionText));

        string channel = Channel;
        mCentral.WriteServersAndNotice(WebFolder, channel);
        bool isNewVersion = WriteIfChanged(VersionsFile, ToJson(new
        {
            appVersion = mSettings.AppVersion,
            resVersion = mSettings.ResVersion,
        }));
        if (isUpdate)
            mIndex.Updates[mSettings.ResVersion] = ComputeMd5(versionText);
        else
            WritePackage(version, versionText, isNewVersion);
        mIndex.Save(mOutput);
        // Publish the version's number last, because games begin to download the version at once.
        if (mSettings.Address != "")
            mCentral.PublishVersion(WebFolder, channel, mSettings);
        return changed;
    }

    /// <summary>
    /// Checks that a version with new content also has a new number, because games download each version number only
    /// once.
    /// </summary>
    private void CheckVersionNumber(string versionText, List<string> warnings)
    {
        ulong packageNumber = (ulong?)ReadJsonIfExists(Path.Combine(PackageFolder, PUBLISH_FILE))?["resVersion"] ?? 0;
        // If a version was withdrawn, the last published one doesn't have the highest number.
        ulong highestNumber = Directory.CreateDirectory(VersionsFolder).GetDirectories()
            .Select(folder => ulong.TryParse(folder.Name, out ulong number) ? number : 0).Append(packageNumber).Max();
        ulong ownNumber = mSettings.ResVersion;

        // Prefer the checksum that was stored when this version was published as an update. The version's folder is less
        // reliable, because a package that was created later has overwritten it.
        bool isPublishedDifferently;
        if (mIndex.Updates.TryGetValue(ownNumber, out string? publishedMd5))
            isPublishedDifferently = publishedMd5 != ComputeMd5(versionText);
        else
            isPublishedDifferently = HasOtherContent(GetVersionFolder(ownNumber)) ||
                ownNumber == packageNumber && HasOtherContent(PackageFolder);
        if (isPublishedDifferently)
            throw new AssetException(Path.Combine(mContent, PublishSettings.FILE_NAME), "",
                $"version {ownNumber} is already published with other content, and games that have it won't download it again. " +
                $"Raise \"resVersion\" to {highestNumber + 1}");
        if (ownNumber < highestNumber)
            warnings.Add($"version {highestNumber} is already published, and games that have it won't go back. " +
                $"To publish this content to everyone, raise \"resVersion\" to {highestNumber + 1}");

        bool HasOtherContent(string folder)
        {
            string file = Path.Combine(folder, VERSION_FILE);
            return File.Exists(file) && File.ReadAllText(file) != versionText;
        }
    }

    /// <param name="isNewVersion">
    /// True if the last published version was another one. Then the package gets a new date, by which installed games
    /// recognise it.
    /// </param>
    private void WritePackage(VersionFile version, string versionText, bool isNewVersion)
    {
        List<string> names = WriteBundles(
            PackageFolder, version, isWanted: name => !PublishSettings.MatchesAny(name, mSettings.NotInPackage));
        bool isNewContent = WriteIfChanged(Path.Combine(PackageFolder, VERSION_FILE), versionText);
        WriteIfChanged(Path.Combine(PackageFolder, "record.txt"), string.Join('\n', names));

        string publishFile = Path.Combine(PackageFolder, PUBLISH_FILE);
        // The date is that of the last change.
        bool keepsDate = File.Exists(publishFile) && !isNewVersion && !isNewContent;
        PublishFile? previous = keepsDate ? JsonConvert.DeserializeObject<PublishFile>(File.ReadAllText(publishFile)) : null;
        WriteIfChanged(publishFile, ToJson(new PublishFile
        {
            date = previous?.date ?? DateTime.UtcNow.ToString("yyyy-MM-dd HH:mm:ss"),
            appVersion = mSettings.AppVersion,
            resVersion = mSettings.ResVersion,
            isAllResPacked = names.Count == version.lua!.Length + version.resources!.Length,
        }));
        CopyLooseFiles();
    }

    private VersionFile CreateVersionFile(string[] bundles) => new()
    {
        conf = PublishSettings.SelectBundles(bundles, mSettings.Confidential),
        init_preload_list = PublishSettings.SelectBundles(bundles, mSettings.Init),
        login_preload_list = PublishSettings.SelectBundles(bundles, mSettings.Login),
        game_preload_list = PublishSettings.SelectBundles(bundles, mSettings.Game),
        keep_game_preload_list = PublishSettings.SelectBundles(bundles, mSettings.KeepGame),
        lua = [.. bundles.Where(IsScriptBundle).Select(CreateFileRecord)],
        resources = [.. bundles.Where(name => !IsScriptBundle(name)).Select(CreateFileRecord)],
    };

    private static bool IsScriptBundle(string bundle) => bundle == Game.ResMgr.LUA_AB_NAME;

    private FileInfoStruct CreateFileRecord(string bundle)
    {
        PublishedFile file = mIndex.Bundles[bundle];
        var record = new FileInfoStruct
        {
            name = bundle,
            md5 = file.Md5,
            size = file.Size,
            confidential = file.Cipher != "",
        };
        if (!mSettings.BundleRows.TryGetValue(bundle, out Config.ResourceConfig? row))
        {
            // A bundle that the table doesn't list is needed before the game can be played.
            record.fileType = FileType.CORE;
            return record;
        }
        record.grade = row.grade;
        if (row.scene)
            record.fileType |= FileType.SCENE;
        if (row.essential)
            record.fileType |= FileType.ESS;
        if (row.core)
            record.fileType |= FileType.CORE;
        return record;
    }

    /// <summary>Returns the data of a bundle in its published form. Only a changed bundle is read for that.</summary>
    private PublishedFile DescribeBundle(string bundle)
    {
        var info = new FileInfo(Path.Combine(BundleFolder, bundle));
        string cipherHash = PublishSettings.MatchesAny(bundle, mSettings.Confidential) ? mKeys.CipherHash : "";
        PublishedFile? known = mIndex.Bundles.GetValueOrDefault(bundle);
        // Assume the known checksum at first. If everything else is the same, too, the bundle hasn't changed.
        var file = new PublishedFile(info.Length, info.LastWriteTimeUtc.Ticks, cipherHash, known?.Md5 ?? "");
        if (file == known)
            return known;
        return file with { Md5 = Convert.ToHexString(MD5.HashData(ReadBundleForPlayers(bundle, encrypt: cipherHash != ""))) };
    }

    /// <summary>Returns a bundle as players receive it.</summary>
    private byte[] ReadBundleForPlayers(string bundle, bool encrypt)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(BundleFolder, bundle));
        if (encrypt)
            new SimpleCipher(mKeys.Cipher).Encrypt(bytes);
        return bytes;
    }

    /// <summary>Writes the wanted bundles to a folder and deletes all others there.</summary>
    /// <returns>The names of the wanted bundles.</returns>
    private List<string> WriteBundles(string folder, VersionFile version, Func<string, bool> isWanted)
    {
        var names = new List<string>();
        foreach (FileInfoStruct record in version.lua!.Concat(version.resources!))
        {
            if (!isWanted(record.name))
                continue;
            names.Add(record.name);
            string target = Path.Combine(folder, record.localFilePath);
            string path = Path.GetRelativePath(mOutput, target);
            if (mIndex.Written.GetValueOrDefault(path) == record.md5 && File.Exists(target))
                continue;
            byte[] bytes = ReadBundleForPlayers(record.name, encrypt: record.confidential);
            Files.Replace(target, bytes);
            mIndex.Written[path] = record.md5;
        }
        // Delete the bundles that don't belong to this version any more.
        foreach (string kind in (string[])["Lua", "Resources"])
            foreach (string old in CommonHelper.GetAllFileFullPaths(Path.Combine(folder, kind)))
                if (!names.Contains(Path.GetFileName(old)))
                    File.Delete(old);
        return names;
    }

    /// <summary>Writes the archive that games download: the version file and its signature.</summary>
    private void WriteArchive(string file, byte[] version)
    {
        // A signature differs each time, so compare a hash of its input.
        byte[] source = [.. version, .. Encoding.UTF8.GetBytes($"{mSettings.ResVersion} {mKeys.PublicKey}")];
        string hash = Convert.ToHexString(MD5.HashData(source));
        string path = Path.GetRelativePath(mOutput, file);
        if (mIndex.Written.GetValueOrDefault(path) == hash && File.Exists(file))
            return;
        Files.Replace(file, stream =>
        {
            var options = new SevenZipWriterOptions(CompressionType.LZMA) { LeaveStreamOpen = true };
            using var archive = new SevenZipWriter(stream, options);
            archive.Write(VERSION_FILE, new MemoryStream(version), DateTime.UnixEpoch);
            byte[] signature = mKeys.Sign(mSettings.ResVersion, version);
            archive.Write(UpdateSignature.FILE_NAME, new MemoryStream(signature), DateTime.UnixEpoch);
        });
        mIndex.Written[path] = hash;
    }

    /// <summary>
    /// Copies the content's files that aren't in bundles to the package. The platform settings get the keys and the
    /// address of the updates.
    /// </summary>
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
                WriteIfChanged(copy.FullName, settings.ToString());
            }
            else if (!copy.Exists || copy.LastWriteTimeUtc != File.GetLastWriteTimeUtc(file))
            {
                copy.Directory!.Create();
                File.Copy(file, copy.FullName, overwrite: true);
            }
        }
    }

    private string GetVersionFolder(ulong version) => Path.Combine(VersionsFolder, $"{version}", Platform);

    /// <summary>Returns the bundles that each bundle needs directly.</summary>
    private Dictionary<string, string[]> ReadBundleNeeds()
    {
        using BundleFile manifest = BundleFile.Open(Path.Combine(BundleFolder, Game.ResMgr.AB_MANIFEST_NAME));
        string json = Encoding.UTF8.GetString(manifest.Read(Manifest.ASSET_NAME)!);
        return JsonConvert.DeserializeObject<Dictionary<string, string[]>>(json)!;
    }

    internal static JObject? ReadJsonIfExists(string file)
    {
        if (!File.Exists(file))
            return null;
        TextEncoding.Check(file);
        return JsonAsset.Parse(file, File.ReadAllBytes(file));
    }

    /// <summary>Writes a text file, unless it already has this content.</summary>
    /// <returns>True if the file was written.</returns>
    internal static bool WriteIfChanged(string file, string text)
    {
        if (File.Exists(file) && File.ReadAllText(file) == text)
            return false;
        // Replace the whole file in one step, because a server may be reading it.
        Files.Replace(file, text);
        return true;
    }

    internal static string ComputeMd5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    internal static string ToJson(object value) =>
        JsonConvert.SerializeObject(value, Formatting.Indented).ReplaceLineEndings("\n");
}
