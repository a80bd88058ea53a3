using System.Buffers.Binary;
using NVorbis;

namespace Engine;

/// <summary>Reads .wav and .ogg files. Music is unpacked while it plays, which is much faster than it sounds.</summary>
internal sealed class AudioReader : AssetReader
{
    /// <summary>A packet has at least one byte.</summary>
    private const long MOST_SAMPLES_IN_BYTE = 8192;

    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            return bytes.AsSpan().StartsWith("RIFF"u8) ? ReadWave(bytes) : ReadVorbis(bytes);
        }
        catch (InvalidDataException e)
        {
            throw new AssetException(path, "", $"isn't a sound that can be read: {e.Message}");
        }
        catch (Exception)
        {
            throw new AssetException(path, "", "isn't a sound that can be read");
        }
    }

    public override void Read(AssetSource source) => source.Add((AudioClip)source.Prepared!);

    private static AudioClip ReadVorbis(byte[] bytes)
    {
        using var info = new VorbisReader(new MemoryStream(bytes));
        if (info.TotalSamples > bytes.Length * MOST_SAMPLES_IN_BYTE)
            throw new InvalidDataException($"{info.TotalSamples} samples don't fit into {bytes.Length} bytes");
        return new AudioClip(checked((int)info.TotalSamples), info.Channels, info.SampleRate, clip =>
        {
            using var music = new VorbisReader(new MemoryStream(bytes));
            var part = new float[8192 * info.Channels];
            while (!clip.IsDestroyed && music.ReadSamples(part, 0, part.Length) is > 0 and int count)
                clip.Append(part.AsSpan(0, count));
        });
    }

    /// <summary>Blocks with a name and a size: "fmt " says what the numbers in "data" are.</summary>
    private static AudioClip ReadWave(ReadOnlySpan<byte> file)
    {
        ReadOnlySpan<byte> format = default;
        for (int at = 12; at + 8 <= file.Length;)
        {
            ReadOnlySpan<byte> name = file.Slice(at, 4);
            int size = (int)Math.Min(BinaryPrimitives.ReadUInt32LittleEndian(file[(at + 4)..]), file.Length - at - 8);
            ReadOnlySpan<byte> block = file.Slice(at + 8, size);
            if (name.SequenceEqual("fmt "u8))
                format = block;
            if (name.SequenceEqual("data"u8))
                return ReadWave(format, block);
            at += 8 + size + (size & 1);
        }
        throw new InvalidDataException("there are no samples in it");
    }

    /// <summary>Samples as they are, and the block that says what they mean.</summary>
    internal static AudioClip ReadWave(ReadOnlySpan<byte> format, ReadOnlySpan<byte> data)
    {
        if (format.Length < 16)
            throw new InvalidDataException("nothing says what its samples are");
        int kind = BinaryPrimitives.ReadUInt16LittleEndian(format);
        int channels = BinaryPrimitives.ReadUInt16LittleEndian(format[2..]);
        int rate = BinaryPrimitives.ReadInt32LittleEndian(format[4..]);
        int bits = BinaryPrimitives.ReadUInt16LittleEndian(format[14..]);
        if (channels is < 1 or > 8 || rate <= 0)
            throw new InvalidDataException($"{channels} channels at {rate} Hz make no sense");
        int width = bits / 8;
        if (width == 0)
            throw new InvalidDataException("its samples have no size");
        var samples = new float[data.Length / width];
        for (int i = 0; i < samples.Length; i++)
        {
            ReadOnlySpan<byte> sample = data[(i * width)..];
            samples[i] = (kind, bits) switch
            {
                (_, 8) => (sample[0] - 128) / 128f,
                (_, 16) => BinaryPrimitives.ReadInt16LittleEndian(sample) / 32768f,
                (_, 24) => (sample[0] << 8 | sample[1] << 16 | sample[2] << 24) / 2147483648f,
                (3, 32) => BinaryPrimitives.ReadSingleLittleEndian(sample),
                (_, 32) => BinaryPrimitives.ReadInt32LittleEndian(sample) / 2147483648f,
                _ => throw new InvalidDataException($"samples of {bits} bits are unknown"),
            };
        }
        return AudioClip.Create("", samples, channels, rate);
    }
}
