using System.Security.Cryptography;
using System.Text;

namespace Kestrun.Packer;

/// <summary>
/// What installed games know their updates by. The keys are made at random at the first time, and lie where no clean-up of
/// the output takes them; the environment goes before that, for whoever publishes from more than one machine.
/// </summary>
internal sealed class PublishKeys
{
    private readonly ECDsa mSignature = ECDsa.Create(ECCurve.NamedCurves.nistP256);

    /// <param name="folder">Where they lie, unless the output has some of its own from before.</param>
    public PublishKeys(string output, string folder)
    {
        Cipher = Find(output, folder, "cipher.key", "KESTRUN_CIPHER_KEY", () =>
            Convert.ToHexString(RandomNumberGenerator.GetBytes(32)));
        string signature = Find(output, folder, "update.key", "KESTRUN_UPDATE_KEY", () =>
            Convert.ToBase64String(mSignature.ExportPkcs8PrivateKey()));
        mSignature.ImportPkcs8PrivateKey(Convert.FromBase64String(signature), out _);
    }

    /// <summary>Confidential bundles are enciphered with it.</summary>
    public string Cipher { get; }

    /// <summary>Tells one cipher key from another, and nothing about them.</summary>
    public string CipherPrint => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(Cipher)), 0, 8);

    /// <summary>The half of the signature's key that players may have.</summary>
    public string PublicKey => Convert.ToBase64String(mSignature.ExportSubjectPublicKeyInfo());

    public byte[] Sign(ulong resVersion, byte[] versionFile) =>
        UpdateSignature.Make(mSignature, resVersion, versionFile);

    private static string Find(string output, string folder, string file, string variable, Func<string> make)
    {
        if (Environment.GetEnvironmentVariable(variable) is { Length: > 0 } key)
            return key;
        string path = Path.Combine(folder, file), old = Path.Combine(output, file);
        if (!File.Exists(path))
        {
            Directory.CreateDirectory(folder);
            if (File.Exists(old))
                File.Move(old, path);
            else
                Write(path, make());
        }
        // Games that this output was made for know only its own.
        return File.ReadAllText(File.Exists(old) ? old : path);
    }

    /// <summary>Somebody else may do so at the same time: then the first one counts.</summary>
    private static void Write(string path, string key)
    {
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
    }
}
