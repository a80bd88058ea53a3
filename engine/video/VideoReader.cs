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
        catch (Exception e) when (e is ArgumentOutOfRangeException or OverflowException)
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
        private int mStreamCount, mImageStream = -1, mSoundStream = -1;
        private bool mIsInSoundStream;
        private int mWidth, mHeight;
        private float mRate;

        public VideoClip ToClip()
        {
            if (file.Length < LIST_HEADER_SIZE || !HasName(0, "RIFF") || !HasName(8, "AVI "))
                throw new InvalidDataException("it is no .avi");
            ReadBlocks(LIST_HEADER_SIZE, file.Length);
            if (mImages.Count == 0 || !(mRate > 0) || !float.IsFinite(mRate))
                throw new InvalidDataException("it has no images");
            ImageResult? first = Texture.DecodeImage(file[mImages[0]]);
            if (first is null || (first.Width, first.Height) != (mWidth, mHeight))
                throw new InvalidDataException($"its first image isn't a .jpg of {mWidth} x {mHeight}");
            AudioClip? sound = mSoundFormat is null ? null : AudioReader.ReadWave(mSoundFormat, mSamples.ToArray());
            return new VideoClip(file, [.. mImages], mWidth, mHeight, mRate, sound);
        }

        private void ReadBlocks(int at, int end)
        {
            while (at + BLOCK_HEADER_SIZE <= end)
            {
                int start = at + BLOCK_HEADER_SIZE;
                // A truncated video plays up to where it ends.
                int size = (int)Math.Min(BinaryPrimitives.ReadUInt32LittleEndian(file.AsSpan(at + 4)), end - start);
                if (HasName(at, "LIST"))
                    ReadBlocks(at + LIST_HEADER_SIZE, start + size);
                else
                    ReadBlock(at, start, size);
                at = start + size + (size & 1);
            }
        }

        private void ReadBlock(int at, int start, int size)
        {
            if (HasName(at, "strh"))
                ReadStreamHeader(start);
            else if (HasName(at, "strf"))
                ReadFormat(start, size);
            else if (IsBlockOfStream(mImageStream, at))
                mImages.Add(start..(start + size));
            else if (IsBlockOfStream(mSoundStream, at))
                mSamples.Write(file, start, size);
        }

        private void ReadStreamHeader(int start)
        {
            int number = mStreamCount++;
            mIsInSoundStream = HasName(start, "auds");
            if (mIsInSoundStream && mSoundStream < 0)
                mSoundStream = number;
            if (!HasName(start, "vids") || mImageStream >= 0)
                return;
            mImageStream = number;
            mRate = (float)ReadNumber(start + 24) / ReadNumber(start + 20);
        }

        private void ReadFormat(int start, int size)
        {
            if (mIsInSoundStream)
                mSoundFormat ??= file.AsSpan(start, size).ToArray();
            else if (mWidth == 0)
                (mWidth, mHeight) = (ReadNumber(start + 4), Math.Abs(ReadNumber(start + 8)));
        }

        /// <summary>
        /// True if a block belongs to a stream. The names of such blocks begin with the number of the stream: "00dc",
        /// "01wb".
        /// </summary>
        private bool IsBlockOfStream(int stream, int at) =>
            stream >= 0 && file[at] == '0' + stream / 10 && file[at + 1] == '0' + stream % 10;

        private bool HasName(int at, string name)
        {
            for (int i = 0; i < name.Length; i++)
                if (file[at + i] != name[i])
                    return false;
            return true;
        }

        private int ReadNumber(int at) => BinaryPrimitives.ReadInt32LittleEndian(file.AsSpan(at));
    }
}
