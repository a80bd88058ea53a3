using System.Security.Cryptography;

namespace Kestrun;

/// <summary>
/// The keys of the game's ciphers. They come with the platform's settings ("platform.txt" of the package), which the
/// package build completes; the source holds none.
/// </summary>
public static class CipherKeys
{
    public const string SIMPLE = "cipherKey";
    public const string AES = "aesKey";
    public const string AES_VECTOR = "aesVector";
    public const string XXTEA = "xxTeaKey";
    /// <summary>The public one by which the game knows its own updates.</summary>
    public const string UPDATE = "updateKey";

    /// <exception cref="CryptographicException">The setting is missing.</exception>
    public static string Get(string name)
    {
        string key = LogManager.Exists ? LogManager.Instance.GetPlatFormCfg().GetValue(name) : "";
        return key != "" ? key : throw new CryptographicException($"The platform's settings have no \"{name}\".");
    }

    /// <summary>A key written as hexadecimal digits.</summary>
    /// <exception cref="CryptographicException">The setting is missing, or isn't a key of this length.</exception>
    public static byte[] Get(string name, int length)
    {
        string key = Get(name);
        if (key.Length == length * 2 && key.All(char.IsAsciiHexDigit))
            return Convert.FromHexString(key);
        throw new CryptographicException($"The setting \"{name}\" must have {length * 2} hexadecimal digits.");
    }
}
