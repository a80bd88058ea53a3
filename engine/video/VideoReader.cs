using System.Buffers.Binary;
using StbImageSharp;

namespace Engine;

/// <summary>
/// Reads .avi files whose images are .jpg files ("MJPG"), with uncompressed sound or none. All video editors can write
/// this format, and no codec has to be installed to play it.
/// </summary>
internal sealed class VideoReader : AssetReader
{
    private const int LIST_HEADER_SIZE = 12, BLOCK_HEADER_SIZE = 8;
    /// <summary>
    /// The maximum depth of nested lists. Videos need two levels. A damaged file can have so many that reading them would
    /// overflow the stack.
    /// </summary>
    private const int MAX_LIST_DEPTH = 16;

    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            return new AviFile(bytes).ToClip();
        }
        catch (InvalidDataException e)
        {
            throw new AssetException(path, "", $"the video can't be read: {e.Message}");
        }
        catch (Exception e) when (e is ArgumentOutOfRangeException or IndexOutOfRangeException or OverflowException)
        {
            throw new AssetException(path, "", "the video can't be read");
        }
    }

    public override void Read(AssetSource source)
    {
        var clip = (VideoClip)source.Prepared!;
        clip.Name = source.Name;
        source.Add(clip);
    }

    /// <summary>Reads a video, which consists of nested lists of blocks. Each block has a name and a size.</summary>
    private sealed class AviFile(byte[] file)
    {
        private readonly List<Range> mImages = [];
        private readonly MemoryStream mSamples = new();
        private byte[]? mSoundFormat;
        private int mStreamCount;
        /// <summary>The number of the first stream with images, and of the first one with sound; -1 if there is none.</summary>
        private int mImageStream = -1, mSoundStream = -1;
        /// <summary>True if the last stream header was that of a sound. The format that follows then belongs to it.</summary>
        private bool mIsInSoundStream;
        private int mWidth, mHeight;
        private float mRate;

        public VideoClip ToClip()
        {
            if (file.Length < LIST_HEADER_SIZE || !HasName(0, "RIFF") || !HasName(8, "AVI "))
                throw new InvalidDataException("it isn't an .avi file");
            ReadBlocks(LIST_HEADER_SIZE, file.Length, depth: 0);
            bool hasValidRate = mRate > 0 && float.IsFinite(mRate);
            if (mImages.Count == 0 || !hasValidRate)
                throw new InvalidDataException("it has no images");
            ImageResult? first = Texture.DecodeImage(file[mImages[0]]);
            if (first is null || (first.Width, first.Height) != (mWidth, mHeight))
                throw new InvalidDataException($"its first image isn't a JPEG image with {mWidth} x {mHeight} pixels");
            AudioClip? sound = mSoundFormat is null ? null : AudioReader.ReadWave(mSoundFormat, mSamples.ToArray());
            return new VideoClip(file, [.. mImages], mWidth, mHeight, mRate, sound);
        }

        /// <summary>Reads all blocks between two positions in the file, including those in nested lists.</summary>
        /// <param name="depth">The number of lists that contain these blocks.</param>
        private void ReadBlocks(int position, int end, int depth)
        {
            if (depth > MAX_LIST_DEPTH)
                throw new InvalidDataException($"it has more than {MAX_LIST_DEPTH} nested lists");
            while (position + BLOCK_HEADER_SIZE <= end)
            {
                int start = position + BLOCK_HEADER_SIZE;
                uint storedSize = BinaryPrimitives.ReadUInt32LittleEndian(file.AsSpan(position + 4));
                // A truncated video plays up to where it ends.
                int size = (int)Math.Min(storedSize, end - start);
                if (HasName(position, "LIST"))
                    ReadBlocks(position + LIST_HEADER_SIZE, start + size, depth + 1);
                else
                    ReadBlock(position, start, size);
                // Blocks begin at even positions.
                position = start + size + (size & 1);
            }
        }

        /// <param name="position">The position of the block's header.</param>
        /// <param name="start">The position of its content.</param>
        private void ReadBlock(int position, int start, int size)
        {
            if (HasName(position, "strh"))
                ReadStreamHeader(start);
            else if (HasName(position, "strf"))
                ReadFormat(start, size);
            else if (IsBlockOfStream(mImageStream, position))
                mImages.Add(start..(start + size));
            else if (IsBlockOfStream(mSoundStream, position))
                mSamples.Write(file, start, size);
        }

        private void ReadStreamHeader(int start)
        {
            int number = mStreamCount;
            mStreamCount++;
            mIsInSoundStream = HasName(start, "auds");
            if (mIsInSoundStream && mSoundStream < 0)
                mSoundStream = number;
            if (!HasName(start, "vids") || mImageStream >= 0)
                return;
            mImageStream = number;
            // The rate is stored as a fraction.
            int denominator = ReadNumber(start + 20), numerator = ReadNumber(start + 24);
            mRate = (float)numerator / denominator;
        }

        /// <summary>Reads the format of the stream whose header came last. Only the first format of each kind counts.</summary>
        private void ReadFormat(int start, int size)
        {
            if (mIsInSoundStream)
            {
                mSoundFormat ??= file.AsSpan(start, size).ToArray();
            }
            else if (mWidth == 0)
            {
                mWidth = ReadNumber(start + 4);
                // The height is negative if the rows start with the upper one.
                mHeight = Math.Abs(ReadNumber(start + 8));
            }
        }

        /// <summary>
        /// True if a block belongs to a stream. The names of such blocks begin with the number of the stream: "00dc",
        /// "01wb".
        /// </summary>
        private bool IsBlockOfStream(int stream, int position) =>
            stream >= 0 && file[position] == '0' + stream / 10 && file[position + 1] == '0' + stream % 10;

        private bool HasName(int position, string name)
        {
            for (int i = 0; i < name.Length; i++)
                if (file[position + i] != name[i])
                    return false;
            return true;
        }

        private int ReadNumber(int position) => BinaryPrimitives.ReadInt32LittleEndian(file.AsSpan(position));
    }
}
