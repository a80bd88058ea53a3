namespace Kestrun.Tests.Net;

public class SpPackerTests
{
    /// <summary>The bytes are packed in groups of eight.</summary>
    [Theory]
    [InlineData("", "")]
    // Each group begins with a byte that marks which of its bytes aren't zero.
    [InlineData("08000000 03000200 19000000 AA010000", "51080302 3119AA01")]
    [InlineData("01", "0101")]
    // FF begins a run of full groups. The next byte is their number minus one.
    [InlineData("0102030405060708", "FF00 0102030405060708")]
    // Groups with one or two zeros continue a run. Other groups end it.
    [InlineData("0102030405060708 0102030405060000 0102030405000000",
        "FF01 0102030405060708 0102030405060000 1F0102030405")]
    [InlineData("0102030405060000", "3F010203040506")]
    public void Zeros_are_left_out(string unpacked, string packed)
    {
        SpStream input = ReadHex(unpacked);
        var output = new SpStream(100);

        Assert.True(SpPacker.Pack(input, output));

        Assert.Equal(packed.Replace(" ", ""), Convert.ToHexString(output.Buffer, 0, output.Length));
    }

    [Fact]
    public void Packed_data_can_be_unpacked_again()
    {
        var random = new Random(5);
        var packed = new SpStream(8192);
        var unpacked = new SpStream(8192);
        for (int round = 0; round < 2000; round++)
        {
            byte[] bytes = CreateRandomBytes(random);
            packed.Reset();
            unpacked.Reset();

            Assert.True(SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed));
            Assert.True(SpPacker.Unpack(packed, unpacked));

            // The last group is filled up with zeros.
            int paddedLength = (bytes.Length + 7) / 8 * 8;
            Assert.Equal(paddedLength, unpacked.Length);
            Assert.True(bytes.AsSpan().SequenceEqual(unpacked.Buffer.AsSpan(0, bytes.Length)));
        }
    }

    [Theory]
    // The number of groups in the run is missing.
    [InlineData("FF")]
    // The run should have two groups, but has only one.
    [InlineData("FF01 0102030405060708")]
    // Two bytes are marked, but only one follows.
    [InlineData("0301")]
    public void Incomplete_data_can_not_be_unpacked(string packed) =>
        Assert.False(SpPacker.Unpack(ReadHex(packed), new SpStream(100)));

    [Fact]
    public void The_position_shows_the_size_that_a_too_small_stream_should_have()
    {
        var input = new SpStream(20);
        input.Write(Enumerable.Repeat((byte)7, 16).ToArray());
        var output = new SpStream(10);

        Assert.False(SpPacker.Pack(input, output));

        // A run of two full groups needs two more bytes.
        Assert.Equal(2 + 16, output.Position);
    }

    [Fact]
    public void Unpacking_fails_if_the_output_is_too_small()
    {
        // Each of these bytes stands for eight zeros.
        var input = new SpStream([0, 0], offset: 0, length: 2, tail: 2);

        Assert.False(SpPacker.Unpack(input, new SpStream(15)));
    }

    /// <summary>Returns up to 5000 random bytes. How many of them are zero is random, too.</summary>
    private static byte[] CreateRandomBytes(Random random)
    {
        byte[] bytes = new byte[random.Next(5000)];
        random.NextBytes(bytes);
        int zerosInEight = random.Next(9);
        for (int i = 0; i < bytes.Length; i++)
        {
            if (random.Next(8) < zerosInEight)
                bytes[i] = 0;
        }

        return bytes;
    }

    private static SpStream ReadHex(string hex)
    {
        byte[] bytes = Convert.FromHexString(hex.Replace(" ", ""));
        return new SpStream(bytes, 0, bytes.Length, bytes.Length);
    }
}
