namespace Kestrun.Tests.Net;

public class SpPackerTests
{
    [Theory]
    [InlineData("", "")]
    [InlineData("08000000 03000200 19000000 AA010000", "51080302 3119AA01")]
    [InlineData("01", "0101")]
    [InlineData("0102030405060708", "FF00 0102030405060708")]
    // Groups with one or two zeros join a run; others end it.
    [InlineData("0102030405060708 0102030405060000 0102030405000000",
        "FF01 0102030405060708 0102030405060000 1F0102030405")]
    [InlineData("0102030405060000", "3F010203040506")]
    public void Zeros_are_left_out(string plain, string packed)
    {
        byte[] bytes = Convert.FromHexString(plain.Replace(" ", ""));
        var output = new SpStream(100);
        Assert.True(SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), output));
        Assert.Equal(packed.Replace(" ", ""), Convert.ToHexString(output.Buffer, 0, output.Length));
    }

    [Fact]
    public void Whatever_is_packed_unpacks_again()
    {
        var random = new Random(5);
        var packed = new SpStream(8192);
        var unpacked = new SpStream(8192);
        for (int round = 0; round < 2000; round++)
        {
            byte[] bytes = new byte[random.Next(5000)];
            random.NextBytes(bytes);
            int zeros = random.Next(9);
            for (int i = 0; i < bytes.Length; i++)
            {
                if (random.Next(8) < zeros)
                    bytes[i] = 0;
            }

            packed.Reset();
            unpacked.Reset();
            Assert.True(SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed));
            Assert.True(SpPacker.Unpack(packed, unpacked));
            Assert.Equal((bytes.Length + 7) / 8 * 8, unpacked.Length);
            Assert.True(bytes.AsSpan().SequenceEqual(unpacked.Buffer.AsSpan(0, bytes.Length)));
        }
    }

    [Theory]
    [InlineData("FF")]
    [InlineData("FF01 0102030405060708")]
    [InlineData("0301")]
    public void What_breaks_off_does_not_unpack(string packed)
    {
        byte[] bytes = Convert.FromHexString(packed.Replace(" ", ""));
        Assert.False(SpPacker.Unpack(new SpStream(bytes, 0, bytes.Length, bytes.Length), new SpStream(100)));
    }

    [Fact]
    public void What_does_not_fit_is_refused_and_measured()
    {
        var full = new SpStream(20);
        var output = new SpStream(10);
        full.Write(Enumerable.Repeat((byte)7, 16).ToArray());
        Assert.False(SpPacker.Pack(full, output));
        Assert.Equal(18, output.Position);
        Assert.False(SpPacker.Unpack(new SpStream([0, 0], 0, 2, 2), new SpStream(15)));
    }
}
