namespace Engine.Tests;

/// <summary>What bad lines, broken programs and bad people do to messages.</summary>
internal static class Damage
{
    /// <summary>Changes a few bytes, copies parts over others, or cuts the end off.</summary>
    /// <returns>What is left of the length.</returns>
    public static int Do(Span<byte> bytes, Random random)
    {
        for (int i = random.Next(1, 5); i > 0; i--)
        {
            int at = random.Next(bytes.Length);
            switch (random.Next(4))
            {
                case 0:
                    bytes[at] = (byte)random.Next(256);
                    break;
                case 1:
                    bytes[at] ^= (byte)(1 << random.Next(8));
                    break;
                case 2:
                    bytes[at] = random.Next(2) == 0 ? (byte)0 : (byte)255;
                    break;
                default:
                    int length = random.Next(bytes.Length - at);
                    bytes.Slice(random.Next(bytes.Length - length), length).CopyTo(bytes[at..]);
                    break;
            }
        }

        return random.Next(4) == 0 ? random.Next(bytes.Length) : bytes.Length;
    }
}
