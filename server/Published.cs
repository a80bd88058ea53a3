using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// A published version of the game: the files that its players have too. All of its bundles are opened at once, so that
/// whoever publishes anew meanwhile leaves these as they were.
/// </summary>
public sealed class Published
{
    private const string VERSION_FILE = "version.txt", RESOURCES = "Resources";

    private static Lazy<Published>? mCurrent;

    /// <summary>By the full names of the files in them.</summary>
    private readonly Dictionary<string, BundleFile> mBundles = new(StringComparer.OrdinalIgnoreCase);

    /// <param name="folder">With the version's list of files, and these beside it.</param>
    /// <param name="cipher">The key of the confidential ones.</param>
    private Published(string folder, string cipher)
    {
        string list = File.ReadAllText(Path.Combine(folder, VERSION_FILE));
        VersionFile version = CommonHelper.GetVersionFile(list) ??
            throw new InvalidDataException($"{Path.Combine(folder, VERSION_FILE)} can't be read");
        Print = Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes($"{typeof(Published).Module.ModuleVersionId}{list}")));
        foreach (VersionFile.FileInfoStruct file in version.resources ?? [])
        {
            string path = Path.Combine(folder, file.localFilePath);
            // The package needn't have all of them.
            if (!File.Exists(path))
                continue;
            BundleFile bundle = file.confidential ? BundleFile.Open(Decipher(path, cipher)) : BundleFile.Open(path);
            foreach (string name in bundle.Info.Assets.Keys)
                mBundles[name] = bundle;
        }
    }

    /// <summary>What this process plays.</summary>
    public static Published Current => mCurrent?.Value ?? throw new InvalidOperationException("no version of the game was chosen");

    /// <summary>Differs from that of any other content, and from what another build of the servers says of this one.</summary>
    public string Print { get; }

    /// <summary>Many take their figures from it once and for all, so it is chosen before anything begins.</summary>
    public static void Choose(Func<Published> find) => mCurrent = new(find);

    /// <summary>The newest version there is.</summary>
    /// <param name="package">What players install.</param>
    /// <param name="web">What installed games update from; null when there is nothing but the package.</param>
    /// <exception cref="InvalidDataException">Something in it is damaged.</exception>
    public static Published Open(string package, string? web)
    {
        string platform = ResourceHelper.GetPlatformFolderName(App.Platform);
        string cipher = (string?)JObject.Parse(File.ReadAllText(Path.Combine(package, "platform.txt")))[CipherKeys.SIMPLE] ?? "";
        if (web is null)
            return new(Path.Combine(package, platform), cipher);
        JObject newest = JObject.Parse(File.ReadAllText(Path.Combine(web, "versions.json")));
        return new(Path.Combine(web, RESOURCES, $"{newest["resVersion"]}", platform), cipher);
    }

    /// <summary>By the path below the resources root, as the game's files name one another.</summary>
    public byte[] Read(string path) => TryRead(Bundle.RESOURCES_ROOT + path) ??
        throw new FileNotFoundException($"The published game lacks \"{path}\".", path);

    public string ReadText(string path) => TextAsset.Decode(Read(path));

    /// <param name="name">The full one.</param>
    public byte[]? TryRead(string name) => mBundles.GetValueOrDefault(name)?.Read(name);

    private static byte[] Decipher(string path, string key)
    {
        byte[] bytes = File.ReadAllBytes(path);
        new SimpleCipher(key).Decrypt(bytes);
        return bytes;
    }
}
