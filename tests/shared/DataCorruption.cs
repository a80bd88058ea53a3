namespace Engine.Tests;

/// <summary>Damages messages at random, as bad connections, broken programs and attackers do.</summary>
internal static class DataCorruption
{
    /// <summary>Changes a few bytes, copies parts of the data over others, and sometimes cuts off the end.</summary>
    /// <returns>The length after that. The bytes behind it are cut off.</returns>
    public static int Apply(Span<byte> bytes, Random random)
    {
        for (int changes = random.Next(1, 5); changes > 0; changes--)
        {
            int position = random.Next(bytes.Length);
            switch (random.Next(4))
            {
                case 0:
                    bytes[position] = (byte)random.Next(256);
                    break;
                case 1:
                    bytes[position] ^= (byte)(1 << random.Next(8));
                    break;
                case 2:
                    bytes[position] = random.Next(2) == 0 ? byte.MinValue : byte.MaxValue;
                    break;
                default:
                    int length = random.Next(bytes.Length - position);
                    int source = random.Next(bytes.Length - length);
                    bytes.Slice(source, length).CopyTo(bytes[position..]);
                    break;
            }
        }

        bool isCutOff = random.Next(4) == 0;
        return isCutOff ? random.Next(bytes.Length) : bytes.Length;
    }
}
