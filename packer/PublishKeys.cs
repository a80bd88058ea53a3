using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// What installed games know their updates by. The keys are made at random at the first time, and lie where no clean-up of
/// the output takes them; the environment goes before that, for whoever publishes from more than one machine.
/// </summary>
internal sealed class PublishKeys
{
    private const string CIPHER_FILE = "cipher.key", UPDATE_FILE = "update.key";
    private const string CIPHER_VARIABLE = "KESTRUN_CIPHER_KEY", UPDATE_VARIABLE = "KESTRUN_UPDATE_KEY";

    private readonly ECDsa mSignature;

    private PublishKeys(string cipher, ECDsa signature)
    {
        Cipher = cipher;
        mSignature = signature;
    }

    /// <summary>Confidential bundles are enciphered with it.</summary>
    public string Cipher { get; }

    /// <summary>Tells one cipher key from another, and nothing about them.</summary>
    public string CipherPrint => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(Cipher)), 0, 8);

    /// <summary>The half of the signature's key that players may have.</summary>
    public string PublicKey => Convert.ToBase64String(mSignature.ExportSubjectPublicKeyInfo());

    /// <summary>Finds the keys, and makes those that are missing.</summary>
    /// <param name="folder">Where they lie, unless the output has some of its own from before.</param>
    /// <exception cref="AssetException">One of them is no key.</exception>
    public static PublishKeys FindOrMake(string output, string folder)
    {
        string cipher = Find(output, folder, CIPHER_FILE, CIPHER_VARIABLE).Key ??
            Write(folder, CIPHER_FILE, Convert.ToHexString(RandomNumberGenerator.GetBytes(32)));
        (string? signature, string place) = Find(output, folder, UPDATE_FILE, UPDATE_VARIABLE);
        using var made = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        signature ??= Write(folder, UPDATE_FILE, Convert.ToBase64String(made.ExportPkcs8PrivateKey()));
        return new(cipher, ReadSignature(signature, place));
    }

    /// <summary>Finds the keys of games that are out already. Others would be of no use to these.</summary>
    /// <exception cref="AssetException">One of them is missing or another one; says what to do.</exception>
    public static PublishKeys FindFor(JObject? installed, string output, string folder)
    {
        (string? cipher, string cipherPlace) = Find(output, folder, CIPHER_FILE, CIPHER_VARIABLE);
        if (cipher is null || Differs(installed, CipherKeys.SIMPLE, cipher))
            throw new AssetException(cipherPlace, "", $"the key with which installed games read confidential files {Fate(cipher)} " +
                $"Write there what the \"platform.txt\" of any of them has as \"{CipherKeys.SIMPLE}\"");
        (string? signature, string place) = Find(output, folder, UPDATE_FILE, UPDATE_VARIABLE);
        var keys = signature is null ? null : new PublishKeys(cipher, ReadSignature(signature, place));
        if (keys is null || Differs(installed, CipherKeys.UPDATE, keys.PublicKey))
            throw new AssetException(place, "", $"the key by which installed games know their updates {Fate(signature)} " +
                "Put the right one back from a copy; without it they take no update, and players need a new package: pack without " +
                "--update, with a higher \"appVersion\"");
        return keys;

        // A lost key that was put back is the right one, and the package was made without it.
        string Fate(string? key) => key is null
            ? "is missing."
            : $"is another one than {Path.Combine(output, Publisher.PACKAGE)} has. If this one was lost and put back, " +
                "pack once without --update, and the package has it, too. Otherwise it is the wrong one.";
    }

    /// <summary>Whether games with these settings can use what is published with the keys.</summary>
    public bool AreOf(JObject installed) =>
        !Differs(installed, CipherKeys.SIMPLE, Cipher) && !Differs(installed, CipherKeys.UPDATE, PublicKey);

    public byte[] Sign(ulong resVersion, byte[] versionFile) =>
        UpdateSignature.Make(mSignature, resVersion, versionFile);

    private static bool Differs(JObject? installed, string name, string key) => installed is not null && (string?)installed[name] != key;

    /// <returns>The key, if there is one, and where it stands or should.</returns>
    private static (string? Key, string Place) Find(string output, string folder, string file, string variable)
    {
        if (Environment.GetEnvironmentVariable(variable) is { Length: > 0 } key)
            return (key.Trim(), variable);
        string path = Path.Combine(folder, file), old = Path.Combine(output, file);
        if (!File.Exists(path) && File.Exists(old))
        {
            Directory.CreateDirectory(folder);
            File.Move(old, path);
        }
        // Games that this output was made for know only its own.
        string place = File.Exists(old) ? old : path;
        return (File.Exists(place) ? File.ReadAllText(place).Trim() : null, place);
    }

    private static ECDsa ReadSignature(string key, string place)
    {
        var signature = ECDsa.Create();
        try
        {
            signature.ImportPkcs8PrivateKey(Convert.FromBase64String(key), out _);
            return signature;
        }
        catch (Exception e) when (e is FormatException or CryptographicException)
        {
            throw new AssetException(place, "", "this is no key for updates");
        }
    }

    /// <summary>Somebody else may do so at the same time: then the first one counts.</summary>
    /// <returns>The one that counts.</returns>
    private static string Write(string folder, string file, string key)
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
            File.Delete(unfinished);
        }
        return File.ReadAllText(path).Trim();
    }
}
