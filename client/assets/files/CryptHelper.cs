using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>The client's ciphers and encodings. Their keys come from the settings.</summary>
public static class CryptHelper
{
    internal const int XXTEA_KEY_LENGTH = 16;
    private const int AES_KEY_LENGTH = 32;
    private const int AES_VECTOR_LENGTH = 16;

    private static byte[]? xxTeaKey;

    /// <summary>Characters outside ASCII become '?'.</summary>
    [Given] public static string Base64Encode(string str) => Convert.ToBase64String(Encoding.ASCII.GetBytes(str));

    [Given] public static string Base64Decode(string str) => Encoding.ASCII.GetString(Convert.FromBase64String(str));

    [Given] public static void SimpleEncrypt(byte[] buff) => CommonHelper.KxSimpleEncrypt(buff, buff.Length);
    public static void SimpleDecrypt(byte[] buff) => CommonHelper.KxSimpleDecrypt(buff, buff.Length);

    [Given]
    public static byte[] AESEncrypt(byte[] buff)
    {
        using Aes aes = CreateAes();
        return aes.EncryptCbc(buff, Vector);
    }

    /// <exception cref="CryptographicException">This isn't something that was enciphered with the same key.</exception>
    [Given]
    public static byte[] AESDecrypt(byte[] buff)
    {
        using Aes aes = CreateAes();
        return aes.DecryptCbc(buff, Vector);
    }

    public static byte[] GetXXTeaKey() => xxTeaKey ??= CommonHelper.KxGetXXTeaKey();
    [Given] public static byte[] XXTeaEncrypt(byte[] buff) => XXTEA.Encrypt(buff, GetXXTeaKey());
    [Given] public static byte[] XXTeaDecrypt(byte[] buff) => XXTEA.Decrypt(buff, GetXXTeaKey());

    private static byte[] Vector => CipherKeys.Get(CipherKeys.AES_VECTOR, AES_VECTOR_LENGTH);

    private static Aes CreateAes()
    {
        Aes aes = Aes.Create();
        aes.Key = CipherKeys.Get(CipherKeys.AES, AES_KEY_LENGTH);
        return aes;
    }

    /// <summary>The Corrected Block TEA cipher, over blocks of any number of words.</summary>
    public static class XXTEA
    {
        private const uint DELTA = 0x9E3779B9;

        /// <summary>The result is up to eight bytes longer: it holds the length too.</summary>
        public static byte[] Encrypt(byte[] Data, byte[] Key) => Data.Length == 0
            ? Data
            : ToByteArray(Encrypt(ToUInt32Array(Data, true), ToUInt32Array(Key, false)), false);

        /// <exception cref="CryptographicException">The length in it can't be: another key, or damaged.</exception>
        public static byte[] Decrypt(byte[] Data, byte[] Key) => Data.Length == 0
            ? Data
            : ToByteArray(Decrypt(ToUInt32Array(Data, false), ToUInt32Array(Key, false)), true);

        public static uint[] Encrypt(uint[] v, uint[] k)
        {
            int n = v.Length - 1;
            if (n < 1)
                return v;
            Array.Resize(ref k, Math.Max(k.Length, 4));
            uint z = v[n];
            uint sum = 0;
            for (int rounds = 6 + 52 / v.Length; rounds > 0; rounds--)
            {
                sum += DELTA;
                uint e = sum >> 2 & 3;
                for (int p = 0; p <= n; p++)
                    z = v[p] += Mix(sum, v[p < n ? p + 1 : 0], z, k[p & 3 ^ e]);
            }
            return v;
        }

        public static uint[] Decrypt(uint[] v, uint[] k)
        {
            int n = v.Length - 1;
            if (n < 1)
                return v;
            Array.Resize(ref k, Math.Max(k.Length, 4));
            uint y = v[0];
            int rounds = 6 + 52 / v.Length;
            for (uint sum = (uint)rounds * DELTA; sum != 0; sum -= DELTA)
            {
                uint e = sum >> 2 & 3;
                for (int p = n; p >= 0; p--)
                    y = v[p] -= Mix(sum, y, v[p > 0 ? p - 1 : n], k[p & 3 ^ e]);
            }
            return v;
        }

        public static uint[] ToUInt32Array(byte[] Data, bool IncludeLength)
        {
            int count = (Data.Length + 3) / 4;
            uint[] words = new uint[IncludeLength ? count + 1 : count];
            if (IncludeLength)
                words[count] = (uint)Data.Length;
            for (int i = 0; i < Data.Length; i++)
                words[i / 4] |= (uint)Data[i] << i % 4 * 8;
            return words;
        }

        public static byte[] ToByteArray(uint[] Data, bool IncludeLength)
        {
            long most = 4L * (IncludeLength ? Data.Length - 1 : Data.Length);
            long length = IncludeLength ? Data[^1] : most;
            if (length > most)
                throw new CryptographicException("The deciphered data is damaged, or belongs to another key.");
            byte[] bytes = new byte[length];
            for (int i = 0; i < bytes.Length; i++)
                bytes[i] = (byte)(Data[i / 4] >> i % 4 * 8);
            return bytes;
        }

        private static uint Mix(uint sum, uint y, uint z, uint key) =>
            ((z >> 5 ^ y << 2) + (y >> 3 ^ z << 4)) ^ ((sum ^ y) + (key ^ z));
    }
}
