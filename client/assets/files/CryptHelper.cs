using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>
/// The client's ciphers and text encodings. The keys come from the settings, see <see cref="CipherKeys"/>.
/// </summary>
public static class CryptHelper
{
    internal const int XXTEA_KEY_LENGTH = 16;
    private const int AES_KEY_LENGTH = 32;
    private const int AES_VECTOR_LENGTH = 16;

    private static byte[]? xxTeaKey;

    /// <summary>Encodes a text in Base64. Characters that aren't ASCII become '?'.</summary>
    [Given] public static string Base64Encode(string str) => Convert.ToBase64String(Encoding.ASCII.GetBytes(str));

    [Given] public static string Base64Decode(string str) => Encoding.ASCII.GetString(Convert.FromBase64String(str));

    [Given] public static void SimpleEncrypt(byte[] buff) => CommonHelper.KxSimpleEncrypt(buff, buff.Length);
    public static void SimpleDecrypt(byte[] buff) => CommonHelper.KxSimpleDecrypt(buff, buff.Length);

    [Given]
    public static byte[] AESEncrypt(byte[] buff)
    {
        using Aes aes = CreateAes();
        return aes.EncryptCbc(buff, AesVector);
    }

    /// <summary>Deciphers data that <see cref="AESEncrypt"/> has enciphered.</summary>
    /// <exception cref="CryptographicException">The data wasn't enciphered with the same key.</exception>
    [Given]
    public static byte[] AESDecrypt(byte[] buff)
    {
        using Aes aes = CreateAes();
        return aes.DecryptCbc(buff, AesVector);
    }

    public static byte[] GetXXTeaKey() => xxTeaKey ??= CommonHelper.KxGetXXTeaKey();
    [Given] public static byte[] XXTeaEncrypt(byte[] buff) => XXTEA.Encrypt(buff, GetXXTeaKey());
    [Given] public static byte[] XXTeaDecrypt(byte[] buff) => XXTEA.Decrypt(buff, GetXXTeaKey());

    private static byte[] AesVector => CipherKeys.Get(CipherKeys.AES_VECTOR, AES_VECTOR_LENGTH);

    private static Aes CreateAes()
    {
        Aes aes = Aes.Create();
        aes.Key = CipherKeys.Get(CipherKeys.AES, AES_KEY_LENGTH);
        return aes;
    }

    /// <summary>
    /// The Corrected Block TEA cipher (XXTEA). It enciphers an array of 32-bit words as one block. The names in the
    /// methods for words are those of the published algorithm.
    /// </summary>
    public static class XXTEA
    {
        private const uint DELTA = 0x9E3779B9;
        private const int KEY_WORDS = 4;

        /// <summary>
        /// Enciphers bytes. The result also contains their length, so it is up to seven bytes longer.
        /// </summary>
        public static byte[] Encrypt(byte[] Data, byte[] Key)
        {
            if (Data.Length == 0)
                return Data;
            uint[] words = Encrypt(ToUInt32Array(Data, IncludeLength: true), ToUInt32Array(Key, IncludeLength: false));
            return ToByteArray(words, IncludeLength: false);
        }

        /// <summary>Deciphers bytes that <see cref="Encrypt(byte[], byte[])"/> has enciphered.</summary>
        /// <exception cref="CryptographicException">
        /// The data is damaged, or was enciphered with another key.
        /// </exception>
        public static byte[] Decrypt(byte[] Data, byte[] Key)
        {
            if (Data.Length == 0)
                return Data;
            uint[] words = Decrypt(ToUInt32Array(Data, IncludeLength: false), ToUInt32Array(Key, IncludeLength: false));
            return ToByteArray(words, IncludeLength: true);
        }

        /// <summary>Enciphers words in place.</summary>
        /// <param name="v">The data. A single word stays as it is.</param>
        /// <param name="k">The key. A short one is filled up with zeros.</param>
        public static uint[] Encrypt(uint[] v, uint[] k)
        {
            // The variables have the same names as in the published description of XXTEA.
            int n = v.Length - 1;
            if (n < 1)
                return v;
            Array.Resize(ref k, Math.Max(k.Length, KEY_WORDS));
            uint z = v[n];
            uint sum = 0;
            for (int rounds = GetRoundCount(v); rounds > 0; rounds--)
            {
                sum += DELTA;
                uint e = (sum >> 2) & 3;
                for (int p = 0; p <= n; p++)
                {
                    uint y = v[p < n ? p + 1 : 0];
                    v[p] += Mix(sum, y, z, k[(p & 3) ^ e]);
                    z = v[p];
                }
            }
            return v;
        }

        /// <summary>Deciphers words in place.</summary>
        public static uint[] Decrypt(uint[] v, uint[] k)
        {
            // This does the steps of Encrypt in the opposite order.
            int n = v.Length - 1;
            if (n < 1)
                return v;
            Array.Resize(ref k, Math.Max(k.Length, KEY_WORDS));
            uint y = v[0];
            uint sum = (uint)GetRoundCount(v) * DELTA;
            while (sum != 0)
            {
                uint e = (sum >> 2) & 3;
                for (int p = n; p >= 0; p--)
                {
                    uint z = v[p > 0 ? p - 1 : n];
                    v[p] -= Mix(sum, y, z, k[(p & 3) ^ e]);
                    y = v[p];
                }
                sum -= DELTA;
            }
            return v;
        }

        /// <summary>Packs every four bytes into one word, with the first byte in the lowest bits.</summary>
        /// <param name="IncludeLength">True to add the number of bytes as a last word.</param>
        public static uint[] ToUInt32Array(byte[] Data, bool IncludeLength)
        {
            int count = (Data.Length + 3) / 4;
            uint[] words = new uint[IncludeLength ? count + 1 : count];
            if (IncludeLength)
                words[count] = (uint)Data.Length;
            for (int i = 0; i < Data.Length; i++)
            {
                int shift = i % 4 * 8;
                words[i / 4] |= (uint)Data[i] << shift;
            }
            return words;
        }

        /// <summary>Unpacks the four bytes of each word.</summary>
        /// <param name="IncludeLength">True if the last word is the number of bytes.</param>
        public static byte[] ToByteArray(uint[] Data, bool IncludeLength)
        {
            int wordCount = IncludeLength ? Data.Length - 1 : Data.Length;
            long maxLength = 4L * wordCount;
            long length = IncludeLength ? Data[^1] : maxLength;
            if (length > maxLength)
                throw new CryptographicException("The deciphered data is damaged, or belongs to another key.");
            byte[] bytes = new byte[length];
            for (int i = 0; i < bytes.Length; i++)
            {
                int shift = i % 4 * 8;
                bytes[i] = (byte)(Data[i / 4] >> shift);
            }
            return bytes;
        }

        private static int GetRoundCount(uint[] v) => 6 + 52 / v.Length;

        private static uint Mix(uint sum, uint y, uint z, uint key) =>
            (((z >> 5) ^ (y << 2)) + ((y >> 3) ^ (z << 4))) ^ ((sum ^ y) + (key ^ z));
    }
}
