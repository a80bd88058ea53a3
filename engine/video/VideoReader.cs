using System.Buffers.Binary;
using StbImageSharp;

namespace Engine;

/// <summary>
/// Reads .avi files whose pictures are .jpg files one after another ("MJPG"), with sound as it is or without any. Every
/// tool that cuts films writes them, and no machine lacks what shows them.
/// </summary>
internal sealed class VideoReader : AssetReader
{
    private const int LIST_HEAD = 12, BLOCK_HEAD = 8;

    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            return new Film(bytes).ToClip();
        }
        catch (InvalidDataException e)
        {
            throw new AssetException(path, "", $"isn't a film that can be read: {e.Message}");
        }
        catch (Exception e) when (e is ArgumentOutOfRangeException or OverflowException)
        {
            throw new AssetException(path, "", "isn't a film that can be read");
        }
    }

    public override void Read(AssetSource source)
    {
        var clip = (VideoClip)source.Prepared!;
        clip.Name = source.Name;
        source.Add(clip);
    }

    /// <summary>Collects what lies in nested lists of blocks, each with a name and a size.</summary>
    private sealed class Film(byte[] file)
    {
        private readonly List<Range> mPictures = [];
        private readonly MemoryStream mSamples = new();
        private byte[]? mSoundFormat;
        private int mStreams, mPictureStream = -1, mSoundStream = -1;
        private bool mIsSound;
        private int mWidth, mHeight;
        private float mRate;

        public VideoClip ToClip()
        {
            if (file.Length < LIST_HEAD || !Has(0, "RIFF") || !Has(8, "AVI "))
                throw new InvalidDataException("it is no .avi");
            Walk(LIST_HEAD, file.Length);
            if (mPictures.Count == 0 || !(mRate > 0) || !float.IsFinite(mRate))
                throw new InvalidDataException("there are no pictures in it");
            ImageResult? first = Texture.Unpack(file[mPictures[0]]);
            if (first is null || (first.Width, first.Height) != (mWidth, mHeight))
                throw new InvalidDataException($"its first picture is no .jpg of {mWidth} x {mHeight}");
            AudioClip? sound = mSoundFormat is null ? null : AudioReader.ReadWave(mSoundFormat, mSamples.ToArray());
            return new VideoClip(file, [.. mPictures], mWidth, mHeight, mRate, sound);
        }

        private void Walk(int at, int end)
        {
            while (at + BLOCK_HEAD <= end)
            {
                int start = at + BLOCK_HEAD;
                // A film that was cut off plays as far as it goes.
                int size = (int)Math.Min(BinaryPrimitives.ReadUInt32LittleEndian(file.AsSpan(at + 4)), end - start);
                if (Has(at, "LIST"))
                    Walk(at + LIST_HEAD, start + size);
                else
                    Take(at, start, size);
                at = start + size + (size & 1);
            }
        }

        private void Take(int at, int start, int size)
        {
            if (Has(at, "strh"))
                BeginStream(start);
            else if (Has(at, "strf"))
                ReadFormat(start, size);
            else if (IsOf(mPictureStream, at))
                mPictures.Add(start..(start + size));
            else if (IsOf(mSoundStream, at))
                mSamples.Write(file, start, size);
        }

        private void BeginStream(int start)
        {
            int number = mStreams++;
            mIsSound = Has(start, "auds");
            if (mIsSound && mSoundStream < 0)
                mSoundStream = number;
            if (!Has(start, "vids") || mPictureStream >= 0)
                return;
            mPictureStream = number;
            mRate = (float)Number(start + 24) / Number(start + 20);
        }

        private void ReadFormat(int start, int size)
        {
            if (mIsSound)
                mSoundFormat ??= file.AsSpan(start, size).ToArray();
            else if (mWidth == 0)
                (mWidth, mHeight) = (Number(start + 4), Math.Abs(Number(start + 8)));
        }

        /// <summary>Blocks of a stream are named by its number: "00dc", "01wb".</summary>
        private bool IsOf(int stream, int at) =>
            stream >= 0 && file[at] == '0' + stream / 10 && file[at + 1] == '0' + stream % 10;

        private bool Has(int at, string name)
        {
            for (int i = 0; i < name.Length; i++)
                if (file[at + i] != name[i])
                    return false;
            return true;
        }

        private int Number(int at) => BinaryPrimitives.ReadInt32LittleEndian(file.AsSpan(at));
    }
}
