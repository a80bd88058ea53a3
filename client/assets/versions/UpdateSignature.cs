using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>
/// The signature with which the publisher confirms a version. It is necessary because updates contain scripts, which
/// run on the player's machine. Only the version file is signed: it contains the checksums of all other files. The
/// signature includes the version's number, so that nobody can offer an old version as a new one.
/// </summary>
public static class UpdateSignature
{
    /// <summary>The signature's file, in the same archive as the version file.</summary>
    public const string FILE_NAME = "version.sig";

    public static byte[] Create(ECDsa key, ulong resVersion, byte[] versionFile) =>
        key.SignData(GetSignedBytes(resVersion, versionFile), HashAlgorithmName.SHA256);

    /// <summary>Returns whether the publisher has signed a version file with this version number.</summary>
    /// <param name="publicKey">The key from the platform's settings, in Base64.</param>
    /// <exception cref="CryptographicException">The public key isn't valid.</exception>
    public static bool IsValid(string publicKey, ulong resVersion, byte[] versionFile, byte[] signature)
    {
        using var publisher = ECDsa.Create();
        byte[] key = new byte[publicKey.Length];
        if (!Convert.TryFromBase64String(publicKey, key, out int length))
            throw new CryptographicException($"The setting \"{CipherKeys.UPDATE}\" is no key.");
        publisher.ImportSubjectPublicKeyInfo(key.AsSpan(0, length), out _);
        return publisher.VerifyData(GetSignedBytes(resVersion, versionFile), signature, HashAlgorithmName.SHA256);
    }

    private static byte[] GetSignedBytes(ulong resVersion, byte[] versionFile) =>
        [.. Encoding.ASCII.GetBytes($"{resVersion}\n"), .. versionFile];
}
