using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>
/// The publisher's signature of a version. An update brings scripts, which run: the checksums of all its files stand in
/// the version file, so the signature of that one is good for all of them. The version's number is signed along with
/// it, so that nobody can pass an old version off as a new one.
/// </summary>
public static class UpdateSignature
{
    /// <summary>Lies beside the version file.</summary>
    public const string FILE_NAME = "version.sig";

    public static byte[] Make(ECDsa key, ulong resVersion, byte[] versionFile) =>
        key.SignData(Join(resVersion, versionFile), HashAlgorithmName.SHA256);

    /// <param name="publicKey">Of the platform's settings.</param>
    /// <exception cref="CryptographicException">This is no key.</exception>
    public static bool IsRight(string publicKey, ulong resVersion, byte[] versionFile, byte[] signature)
    {
        using var publisher = ECDsa.Create();
        byte[] key = new byte[publicKey.Length];
        if (!Convert.TryFromBase64String(publicKey, key, out int length))
            throw new CryptographicException($"The setting \"{CipherKeys.UPDATE}\" is no key.");
        publisher.ImportSubjectPublicKeyInfo(key.AsSpan(0, length), out _);
        return publisher.VerifyData(Join(resVersion, versionFile), signature, HashAlgorithmName.SHA256);
    }

    private static byte[] Join(ulong resVersion, byte[] versionFile) =>
        [.. Encoding.ASCII.GetBytes($"{resVersion}\n"), .. versionFile];
}
