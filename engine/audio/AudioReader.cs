using System.Buffers.Binary;
using NVorbis;

namespace Engine;

/// <summary>
/// Reads .wav and .ogg files. The samples of an .ogg file are only decoded when it is played. This is much faster than
/// the playback, so they are ready in time.
/// </summary>
internal sealed class AudioReader : AssetReader
{
    /// <summary>
    /// A packet of an .ogg file has at least one byte and contains at most this many samples. So a file that claims to
    /// have more samples for each byte is damaged.
    /// </summary>
    private const long MAX_SAMPLES_PER_BYTE = 8192;

    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            return bytes.AsSpan().StartsWith("RIFF"u8) ? ReadWave(bytes) : ReadVorbis(bytes);
        }
        catch (InvalidDataException e)
        {
            throw new AssetException(path, "", $"the sound can't be read: {e.Message}");
        }
        catch (Exception)
        {
            throw new AssetException(path, "", "the sound can't be read");
        }
    }

    public override void Read(AssetSource source) => source.Add((AudioClip)source.Prepared!);

    private static AudioClip ReadVorbis(byte[] bytes)
    {
        using var info = new VorbisReader(new MemoryStream(bytes));
        if (info.TotalSamples > bytes.Length * MAX_SAMPLES_PER_BYTE)
            throw new InvalidDataException($"{info.TotalSamples} samples don't fit into {bytes.Length} bytes");
        return new AudioClip(checked((int)info.TotalSamples), info.Channels, info.SampleRate, clip =>
        {
            const int BUFFER_SAMPLES = 8192;
            using var decoder = new VorbisReader(new MemoryStream(bytes));
            var buffer = new float[BUFFER_SAMPLES * info.Channels];
            while (!clip.IsDestroyed)
            {
                int count = decoder.ReadSamples(buffer, 0, buffer.Length);
                if (count <= 0)
                    return;
                clip.Append(buffer.AsSpan(0, count));
            }
        });
    }

    /// <summary>
    /// Reads a .wav file. It consists of blocks with a name and a size: "fmt " describes the format of the samples in
    /// "data".
    /// </summary>
    private static AudioClip ReadWave(ReadOnlySpan<byte> file)
    {
        const int FILE_HEADER = 12, BLOCK_HEADER = 8;
        ReadOnlySpan<byte> format = default;
        int position = FILE_HEADER;
        while (position + BLOCK_HEADER <= file.Length)
        {
            ReadOnlySpan<byte> name = file.Slice(position, 4);
            uint statedSize = BinaryPrimitives.ReadUInt32LittleEndian(file[(position + 4)..]);
            int size = (int)Math.Min(statedSize, file.Length - position - BLOCK_HEADER);
            ReadOnlySpan<byte> block = file.Slice(position + BLOCK_HEADER, size);
            if (name.SequenceEqual("fmt "u8))
                format = block;
            if (name.SequenceEqual("data"u8))
                return ReadWave(format, block);
            int padding = size % 2; // Each block begins at an even position.
            position += BLOCK_HEADER + size + padding;
        }
        throw new InvalidDataException("it contains no samples");
    }

    /// <summary>Creates a clip from the content of the blocks "fmt " and "data" of a .wav file.</summary>
    internal static AudioClip ReadWave(ReadOnlySpan<byte> format, ReadOnlySpan<byte> data)
    {
        const int FLOATING_POINT = 3;
        if (format.Length < 16)
            throw new InvalidDataException("the format of the samples is missing");
        int encoding = BinaryPrimitives.ReadUInt16LittleEndian(format);
        int channels = BinaryPrimitives.ReadUInt16LittleEndian(format[2..]);
        int rate = BinaryPrimitives.ReadInt32LittleEndian(format[4..]);
        int bits = BinaryPrimitives.ReadUInt16LittleEndian(format[14..]);
        if (channels is < 1 or > 8 || rate <= 0)
            throw new InvalidDataException($"{channels} channels at {rate} Hz aren't supported");
        int bytesPerSample = bits / 8;
        if (bytesPerSample == 0)
            throw new InvalidDataException("the samples have less than 8 bits");

        var samples = new float[data.Length / bytesPerSample];
        for (int i = 0; i < samples.Length; i++)
        {
            ReadOnlySpan<byte> sample = data[(i * bytesPerSample)..];
            samples[i] = (encoding, bits) switch
            {
                (_, 8) => (sample[0] - 128) / 128f,
                (_, 16) => BinaryPrimitives.ReadInt16LittleEndian(sample) / 32768f,
                // Three bytes fill the upper part of an int, so that its sign is correct.
                (_, 24) => (sample[0] << 8 | sample[1] << 16 | sample[2] << 24) / 2147483648f,
                (FLOATING_POINT, 32) => BinaryPrimitives.ReadSingleLittleEndian(sample),
                (_, 32) => BinaryPrimitives.ReadInt32LittleEndian(sample) / 2147483648f,
                _ => throw new InvalidDataException($"samples of {bits} bits aren't supported"),
            };
        }
        return AudioClip.Create("", samples, channels, rate);
    }
}
