/*
 * Checks the login functions of HandshakeCrypt, and DesCipher, in three ways. Fixed inputs are
 * compared with known results, which shows a change that alters both sides of a login alike.
 * Random keys show that the two halves of the key exchange fit together. Zeros and wrong sizes
 * cover the edge cases, where a refusal is an empty array and not an exception.
 */
using static Kestrun.HandshakeCrypt;

namespace Kestrun.Tests.Net;

/// <summary>
/// Compares the cryptography of the login with values that were calculated without this code. Real servers calculate
/// the same values.
/// </summary>
public class HandshakeCryptTests
{
    /// <summary>
    /// The tests share these arrays, so a function that wrote into its arguments would disturb
    /// other tests. The expected values below depend on these exact bytes.
    /// </summary>
    private static readonly byte[] mKey = Convert.FromHexString("0102030405060708");
    private static readonly byte[] mOtherKey = Convert.FromHexString("1112131415161718");

    /// <summary>The expected values were calculated without this code.</summary>
    [Fact]
    public void Each_operation_returns_the_same_value_as_on_the_servers()
    {
        Assert.Equal("984e1418283235ed", hexencode(dhexchange(mKey)));
        Assert.Equal("8bf5fa8878736209", hexencode(dhsecret(mOtherKey, mKey)));
        Assert.Equal("21c9cc2dc9243334", hexencode(hmac64(mOtherKey, mKey)));
        Assert.Equal("8b5c880ba1179b1a", hexencode(hashkey("abc")));
        // The 8 characters fill one block, and the padding adds a second: 16 bytes, or 32 hex
        // digits.
        Assert.Equal("7a299b2af374920c384c312b2a807fe6", hexencode(desencode(mKey, "token-42")));
        Assert.Equal("AQIDBAUGBwg=", base64encode(mKey));
        Assert.Equal(mKey, base64decode("AQIDBAUGBwg="));
    }

    /// <summary>The values are published test vectors of DES.</summary>
    [Theory]
    [InlineData("0101010101010101", "8000000000000000", "95f8a5e5dd31d900")]
    [InlineData("133457799BBCDFF1", "0123456789ABCDEF", "85e813540f0ab405")]
    [InlineData("7CA110454A1A6E57", "01A1D6D039776742", "690f5b0d9a26939b")]
    public void The_block_cipher_is_standard_des(string key, string plain, string encrypted)
    {
        var cipher = new DesCipher(Convert.FromHexString(key));
        byte[] block = Convert.FromHexString(plain);

        // Encrypts in place, so the block now holds the input for the decryption below.
        cipher.Encrypt(block);
        Assert.Equal(encrypted, hexencode(block));

        cipher.Decrypt(block);
        // Convert.ToHexString writes capitals like the plain texts above, while hexencode writes
        // small letters like the encrypted ones.
        Assert.Equal(plain, Convert.ToHexString(block));
    }

    /// <summary>The cipher encrypts blocks of 8 bytes.</summary>
    [Theory]
    [InlineData(0, 8)]
    [InlineData(7, 8)]
    [InlineData(8, 16)]
    [InlineData(200, 208)]
    public void An_encrypted_text_always_has_padding(int length, int encryptedLength) =>
        Assert.Equal(encryptedLength, desencode(mKey, new string('x', length)).Length);

    [Fact]
    public void Both_sides_calculate_the_same_secret()
    {
        for (int i = 0; i < 100; i++)
        {
            byte[] clientKey = randomkey();
            byte[] serverKey = randomkey();

            // The first argument is the other side's public value, the second the own private key.
            // Raising to both keys in either order gives the same power.
            byte[] clientSecret = dhsecret(dhexchange(serverKey), clientKey);
            byte[] serverSecret = dhsecret(dhexchange(clientKey), serverKey);

            Assert.Equal(clientSecret, serverSecret);
        }
    }

    [Fact]
    public void Zero_is_refused_as_a_key()
    {
        byte[] zero = new byte[8];

        // Zero is refused in either position, so both are tested.
        Assert.Empty(dhsecret(zero, mKey));
        Assert.Empty(dhsecret(mKey, zero));
    }

    [Fact]
    public void Keys_of_a_wrong_size_are_refused()
    {
        Assert.Empty(dhsecret(new byte[7], mKey));
        Assert.Empty(dhexchange(new byte[9]));
        Assert.Empty(desencode(new byte[7], "token"));
    }

    /// <summary>Modulo the prime, this value is 0, and so are all its powers.</summary>
    [Fact]
    public void The_prime_as_a_public_value_leads_to_the_secret_zero() =>
        Assert.Equal(new byte[8], dhsecret(BitConverter.GetBytes(P), mKey));
}
