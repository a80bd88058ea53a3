using System.Security.Cryptography;

namespace Kestrun;

/// <summary>
/// The names of the settings that hold the game's cipher keys, and methods that read them. The keys are in
/// "platform.txt" of the package, where the packer writes them; the source code contains none.
/// </summary>
public static class CipherKeys
{
    public const string SIMPLE = "cipherKey";
    public const string AES = "aesKey";
    public const string AES_VECTOR = "aesVector";
    public const string XXTEA = "xxTeaKey";
    /// <summary>The public key with which the game checks the signature of updates.</summary>
    public const string UPDATE = "updateKey";

    /// <summary>Returns a key as it is written in the settings.</summary>
    /// <exception cref="CryptographicException">The setting is missing.</exception>
    public static string Get(string name)
    {
        string key = "";
        if (LogManager.Exists)
            key = LogManager.Instance.GetPlatFormCfg().GetValue(name);
        if (key == "")
            throw new CryptographicException($"The platform's settings have no \"{name}\".");
        return key;
    }

    /// <summary>Reads a key that is written in hexadecimal digits.</summary>
    /// <param name="length">The key's length in bytes.</param>
    /// <exception cref="CryptographicException">The setting is missing, or isn't a key of this length.</exception>
    public static byte[] Get(string name, int length)
    {
        string key = Get(name);
        int digitCount = length * 2;
        if (key.Length != digitCount || !key.All(char.IsAsciiHexDigit))
            throw new CryptographicException($"The setting \"{name}\" must have {digitCount} hexadecimal digits.");
        return Convert.FromHexString(key);
    }
}
