using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// The keys by which installed games decrypt bundles and recognise their updates. They are created at random at the
/// first run, and stored outside of the output folder, which may be deleted. Environment variables can replace them,
/// for publishing from several machines.
/// </summary>
internal sealed class PublishKeys
{
    private const int CIPHER_KEY_BYTES = 32;
    private const string CIPHER_FILE = "cipher.key", UPDATE_FILE = "update.key";
    private const string CIPHER_VARIABLE = "KESTRUN_CIPHER_KEY", UPDATE_VARIABLE = "KESTRUN_UPDATE_KEY";

    private readonly ECDsa mSignature;

    private PublishKeys(string cipher, ECDsa signature)
    {
        Cipher = cipher;
        mSignature = signature;
    }

    /// <summary>The key that encrypts confidential bundles.</summary>
    public string Cipher { get; }

    /// <summary>A hash that distinguishes cipher keys without revealing them.</summary>
    public string CipherHash => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(Cipher)), 0, 8);

    /// <summary>The public key with which games check the signature of updates.</summary>
    public string PublicKey => Convert.ToBase64String(mSignature.ExportSubjectPublicKeyInfo());

    /// <summary>Reads the keys and creates those that are missing.</summary>
    /// <param name="folder">
    /// The folder of the keys. A key that an earlier version has stored in the output folder is preferred.
    /// </param>
    /// <exception cref="AssetException">One of the keys is invalid.</exception>
    public static PublishKeys ReadOrCreate(string output, string folder)
    {
        string cipher = FindKey(output, folder, CIPHER_FILE, CIPHER_VARIABLE).Key ??
            StoreKey(folder, CIPHER_FILE, Convert.ToHexString(RandomNumberGenerator.GetBytes(CIPHER_KEY_BYTES)));
        (string? signature, string place) = FindKey(output, folder, UPDATE_FILE, UPDATE_VARIABLE);
        using var newKey = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        signature ??= StoreKey(folder, UPDATE_FILE, Convert.ToBase64String(newKey.ExportPkcs8PrivateKey()));
        return new(cipher, ParseSignatureKey(signature, place));
    }

    /// <summary>
    /// Reads the keys that installed games already have, because they can't use an update with other keys.
    /// </summary>
    /// <param name="installed">The platform settings in the last package, which contain the games' keys; null if there
    /// is no package.</param>
    /// <exception cref="AssetException">
    /// A key is missing or differs from that of the games. The exception says what to do.
    /// </exception>
    public static PublishKeys ReadForInstalledGames(JObject? installed, string output, string folder)
    {
        (string? cipher, string cipherPlace) = FindKey(output, folder, CIPHER_FILE, CIPHER_VARIABLE);
        if (cipher is null || HaveOtherKey(installed, CipherKeys.SIMPLE, cipher))
            throw new AssetException(cipherPlace, "", $"the key for confidential files {DescribeProblem(cipher)} " +
                $"Copy the correct key from an installed game: it is the value of \"{CipherKeys.SIMPLE}\" in \"platform.txt\"");

        (string? signature, string place) = FindKey(output, folder, UPDATE_FILE, UPDATE_VARIABLE);
        var keys = signature is null ? null : new PublishKeys(cipher, ParseSignatureKey(signature, place));
        if (keys is null || HaveOtherKey(installed, CipherKeys.UPDATE, keys.PublicKey))
            throw new AssetException(place, "", $"the key that signs updates {DescribeProblem(signature)} " +
                "Restore the correct key from a backup. If there is none, installed games can't be updated, and players need a " +
                "new package: pack without --update, with a higher \"appVersion\"");
        return keys;

        // If the keys differ, either one can be the right one. Usually it is the key in the package. But if the stored
        // key was lost and then restored from a backup, a package that was made in the meantime contains a new key that
        // installed games don't know.
        string DescribeProblem(string? key) => key is null
            ? "is missing."
            : $"doesn't match the one in {Path.Combine(output, Publisher.PACKAGE)}. If you have just restored a lost key, " +
                "pack once without --update. Otherwise this is the wrong key.";
    }

    /// <summary>
    /// Returns whether installed games can use bundles and updates that are published with these keys.
    /// </summary>
    /// <param name="installed">The platform settings of the installed games, which contain their keys.</param>
    public bool MatchInstalledGames(JObject installed) =>
        !HaveOtherKey(installed, CipherKeys.SIMPLE, Cipher) && !HaveOtherKey(installed, CipherKeys.UPDATE, PublicKey);

    public byte[] Sign(ulong resVersion, byte[] versionFile) =>
        UpdateSignature.Create(mSignature, resVersion, versionFile);

    /// <summary>
    /// Returns whether installed games have another key. Returns false if nothing is known about installed games.
    /// </summary>
    private static bool HaveOtherKey(JObject? installed, string name, string key) =>
        installed is not null && (string?)installed[name] != key;

    /// <summary>
    /// Reads a key from its environment variable or its file. A key that an earlier version has stored in the output
    /// folder is moved to the folder of the keys, unless that folder already has another one.
    /// </summary>
    /// <returns>
    /// The key, or null if there is none, and the place where it is or should be: the name of the variable, or the path
    /// of the file.
    /// </returns>
    private static (string? Key, string Place) FindKey(string output, string folder, string file, string variable)
    {
        string? variableValue = Environment.GetEnvironmentVariable(variable);
        if (!string.IsNullOrEmpty(variableValue))
            return (variableValue.Trim(), variable);
        string path = Path.Combine(folder, file);
        string oldPath = Path.Combine(output, file);
        if (!File.Exists(path) && File.Exists(oldPath))
        {
            Directory.CreateDirectory(folder);
            File.Move(oldPath, path);
        }
        // If both files exist, use the old one, because games that were made in this output folder only know that key.
        string place = File.Exists(oldPath) ? oldPath : path;
        string? key = File.Exists(place) ? File.ReadAllText(place).Trim() : null;
        return (key, place);
    }

    private static ECDsa ParseSignatureKey(string key, string place)
    {
        var signature = ECDsa.Create();
        try
        {
            signature.ImportPkcs8PrivateKey(Convert.FromBase64String(key), out _);
            return signature;
        }
        catch (Exception e) when (e is FormatException or CryptographicException)
        {
            throw new AssetException(place, "", "this isn't a valid key for signing updates");
        }
    }

    /// <summary>
    /// Stores a new key. If another process does the same at this moment, the key that was stored first is used by
    /// both.
    /// </summary>
    /// <returns>The key that is used.</returns>
    private static string StoreKey(string folder, string file, string key)
    {
        Directory.CreateDirectory(folder);
        string path = Path.Combine(folder, file);
        string unfinished = $"{path}.{Environment.ProcessId}";
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows())
            options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (var writer = new StreamWriter(unfinished, options))
            writer.Write(key);
        try
        {
            File.Move(unfinished, path);
        }
        catch (IOException) when (File.Exists(path))
        {
            // Another packer has stored a key in the meantime. Use that one.
            File.Delete(unfinished);
        }
        return File.ReadAllText(path).Trim();
    }
}
