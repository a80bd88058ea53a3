namespace Engine;

/// <summary>
/// The bytes of an image for the decoder, which would search a .jpg that was cut off for its next part for ever.
/// </summary>
internal sealed class ImageStream(byte[] file) : MemoryStream(file, false)
{
    /// <summary>It looks a few bytes ahead.</summary>
    private const int MOST_BEYOND = 1000;

    private int mBeyond;

    public override int ReadByte()
    {
        int value = base.ReadByte();
        if (value < 0 && ++mBeyond > MOST_BEYOND)
            throw new EndOfStreamException();
        return value;
    }
}
