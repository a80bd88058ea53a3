namespace Engine;

/// <summary>
/// A stream from which the decoder reads an image file. If a .jpg file is truncated, the decoder would search for its
/// next part forever, so the stream throws an exception.
/// </summary>
internal sealed class ImageStream(byte[] file) : MemoryStream(file, false)
{
    /// <summary>
    /// The number of bytes that the decoder may request beyond the end of the file. Even for a complete file, it
    /// requests a few bytes too many, because it reads ahead.
    /// </summary>
    private const int MAX_BYTES_BEYOND_END = 1000;

    private int mBytesBeyondEnd;

    public override int ReadByte()
    {
        int value = base.ReadByte();
        if (value >= 0)
            return value;
        // The decoder reads ahead, so it requests a few bytes too many even if the file is complete.
        mBytesBeyondEnd++;
        if (mBytesBeyondEnd > MAX_BYTES_BEYOND_END)
            throw new EndOfStreamException();
        return value;
    }
}
