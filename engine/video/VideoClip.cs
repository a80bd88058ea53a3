using StbImageSharp;

namespace Engine;

/// <summary>A film: pictures at an even pace, and perhaps a sound. The pictures stay packed until they are shown.</summary>
public sealed class VideoClip : EngineObject
{
    private readonly byte[] mFile;
    /// <summary>Where the file has each picture. An empty one is the same as that before it.</summary>
    private readonly Range[] mPictures;

    internal VideoClip(byte[] file, Range[] pictures, int width, int height, float rate, AudioClip? sound)
    {
        (mFile, mPictures, Width, Height, Rate, Sound) = (file, pictures, width, height, rate, sound);
    }

    public int Width { get; }
    public int Height { get; }
    /// <summary>Pictures a second.</summary>
    public float Rate { get; }
    public int PictureCount => mPictures.Length;
    /// <summary>Seconds.</summary>
    public float Length => PictureCount / Rate;
    public AudioClip? Sound { get; }

    /// <summary>Unpacks a picture, row 0 the lowest; on any thread. False leaves the pixels as they are.</summary>
    /// <param name="number">From 0.</param>
    internal bool Unpack(int number, Color32[] pixels)
    {
        byte[] file = mFile[mPictures[number]];
        if (file.Length == 0 || Texture.Unpack(file) is not { } image || (image.Width, image.Height) != (Width, Height))
            return false;
        Texture.CopyRows(image, pixels);
        return true;
    }
}
