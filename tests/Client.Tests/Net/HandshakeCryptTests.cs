using static Kestrun.HandshakeCrypt;

namespace Kestrun.Tests.Net;

/// <summary>The expected bytes were computed apart from this code; a server computes the same.</summary>
public class HandshakeCryptTests
{
    private static readonly byte[] mKey = Convert.FromHexString("0102030405060708");
    private static readonly byte[] mOther = Convert.FromHexString("1112131415161718");

    [Fact]
    public void Each_operation_computes_what_the_servers_do()
    {
        Assert.Equal("984e1418283235ed", hexencode(dhexchange(mKey)));
        Assert.Equal("8b8101a45cdfd1d5", hexencode(dhsecret(mOther, mKey)));
        Assert.Equal("21c9cc2dc9243334", hexencode(hmac64(mOther, mKey)));
        Assert.Equal("8b5c880ba1179b1a", hexencode(hashkey("abc")));
        Assert.Equal("7a299b2af374920c384c312b2a807fe6", hexencode(desencode(mKey, "token-42")));
        Assert.Equal("AQIDBAUGBwg=", base64encode(mKey));
        Assert.Equal(mKey, base64decode("AQIDBAUGBwg="));
    }

    [Theory]
    [InlineData("0101010101010101", "8000000000000000", "95f8a5e5dd31d900")]
    [InlineData("133457799BBCDFF1", "0123456789ABCDEF", "85e813540f0ab405")]
    [InlineData("7CA110454A1A6E57", "01A1D6D039776742", "690f5b0d9a26939b")]
    public void The_block_cipher_is_standard_des(string key, string plain, string encrypted)
    {
        var cipher = new DesCipher(Convert.FromHexString(key));
        byte[] block = Convert.FromHexString(plain);
        cipher.Encrypt(block);
        Assert.Equal(encrypted, hexencode(block));
        cipher.Decrypt(block);
        Assert.Equal(plain, Convert.ToHexString(block));
    }

    [Theory]
    [InlineData(0, 8)]
    [InlineData(7, 8)]
    [InlineData(8, 16)]
    [InlineData(200, 208)]
    public void Padding_is_always_added(int length, int encrypted) =>
        Assert.Equal(encrypted, desencode(mKey, new string('x', length)).Length);

    [Fact]
    public void Both_sides_agree_on_a_secret()
    {
        for (int i = 0; i < 100; i++)
        {
            byte[] mine = randomkey();
            byte[] theirs = randomkey();
            Assert.Equal(dhsecret(dhexchange(theirs), mine), dhsecret(dhexchange(mine), theirs));
        }
    }

    [Fact]
    public void There_is_no_secret_with_values_that_anybody_could_guess()
    {
        byte[] zero = new byte[8];
        Assert.Empty(dhsecret(zero, mKey));
        Assert.Empty(dhsecret(mKey, zero));
        Assert.Empty(dhsecret(new byte[7], mKey));
        Assert.Empty(dhexchange(new byte[9]));
        Assert.Empty(desencode(new byte[7], "token"));
        Assert.Equal(zero, dhsecret(BitConverter.GetBytes(P), mKey));
    }
}
