using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// A published version of the game, with the same files that its players have. All bundles are opened at once, so the
/// files stay the same even if a new version is published in the meantime.
/// </summary>
public sealed class PublishedVersion
{
    private const string VERSION_FILE = "version.txt", RESOURCES = "Resources";

    private static Lazy<PublishedVersion>? mCurrent;

    /// <summary>The bundle that contains a file, by the file's full name.</summary>
    private readonly Dictionary<string, BundleFile> mBundles = new(StringComparer.OrdinalIgnoreCase);

    /// <summary>Opens all bundles of a version that are in a folder.</summary>
    /// <param name="folder">The folder with the version's files, and with "version.txt", which lists them.</param>
    /// <param name="cipher">The key for the files that are marked as confidential.</param>
    private PublishedVersion(string folder, string cipher)
    {
        string versionPath = Path.Combine(folder, VERSION_FILE);
        string list = File.ReadAllText(versionPath);
        VersionFile version = CommonHelper.GetVersionFile(list) ??
            throw new InvalidDataException($"{versionPath} is damaged; pack the game again");
        Guid build = typeof(PublishedVersion).Module.ModuleVersionId;
        Fingerprint = Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes($"{build}{list}")));
        foreach (VersionFile.FileInfoStruct file in version.resources ?? [])
        {
            string path = Path.Combine(folder, file.localFilePath);
            // The package may lack some files, which games download later.
            if (!File.Exists(path))
                continue;
            BundleFile bundle = file.confidential ? BundleFile.Open(Decipher(path, cipher)) : BundleFile.Open(path);
            foreach (string name in bundle.Info.Assets.Keys)
                mBundles[name] = bundle;
        }
    }

    /// <summary>The version that this process uses.</summary>
    public static PublishedVersion Current =>
        mCurrent?.Value ?? throw new InvalidOperationException("SetCurrent must be called before the version is used");

    /// <summary>A fingerprint of this content and this build of the servers. It changes if either of them does.</summary>
    public string Fingerprint { get; }

    /// <summary>
    /// Sets the current version. This has to be done before other classes are used, because many of them read their
    /// values from the version only once.
    /// </summary>
    public static void SetCurrent(Func<PublishedVersion> open) => mCurrent = new(open);

    /// <summary>Opens the newest published version.</summary>
    /// <param name="package">The folder of the game as players install it.</param>
    /// <param name="web">The folder from which installed games are updated; null to use only the package.</param>
    /// <exception cref="InvalidDataException">A file of the version is damaged.</exception>
    public static PublishedVersion OpenNewest(string package, string? web)
    {
        string platform = ResourceHelper.GetPlatformFolderName(App.Platform);
        JObject settings = JObject.Parse(File.ReadAllText(Path.Combine(package, "platform.txt")));
        string cipher = (string?)settings[CipherKeys.SIMPLE] ?? "";
        if (web is null)
            return new(Path.Combine(package, platform), cipher);
        JObject newest = JObject.Parse(File.ReadAllText(Path.Combine(web, "versions.json")));
        return new(Path.Combine(web, RESOURCES, $"{newest["resVersion"]}", platform), cipher);
    }

    /// <summary>
    /// Reads a file by its path below the resources root, which is how the game's files refer to each other.
    /// </summary>
    public byte[] Read(string path) => ReadIfExists(Bundle.RESOURCES_ROOT + path) ??
        throw new FileNotFoundException($"The published game has no file \"{path}\".", path);

    public string ReadText(string path) => TextAsset.Decode(Read(path));

    /// <summary>Reads a file by its full name. Returns null if there is no such file.</summary>
    public byte[]? ReadIfExists(string name) => mBundles.GetValueOrDefault(name)?.Read(name);

    private static byte[] Decipher(string path, string key)
    {
        byte[] bytes = File.ReadAllBytes(path);
        new SimpleCipher(key).Decrypt(bytes);
        return bytes;
    }
}
