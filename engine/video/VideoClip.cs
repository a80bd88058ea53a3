using StbImageSharp;

namespace Engine;

/// <summary>
/// A video: images at a constant rate, and optionally a sound. The images stay compressed until they are shown.
/// </summary>
public sealed class VideoClip : EngineObject
{
    private readonly byte[] mFile;
    /// <summary>The position of each image in the file. An empty range repeats the image before it.</summary>
    private readonly Range[] mImages;

    internal VideoClip(byte[] file, Range[] images, int width, int height, float rate, AudioClip? sound)
    {
        mFile = file;
        mImages = images;
        Width = width;
        Height = height;
        Rate = rate;
        Sound = sound;
    }

    public int Width { get; }
    public int Height { get; }
    /// <summary>Images per second.</summary>
    public float Rate { get; }
    public int ImageCount => mImages.Length;
    /// <summary>The length in seconds.</summary>
    public float Length => ImageCount / Rate;
    public AudioClip? Sound { get; }

    /// <summary>
    /// Decodes an image, starting with the lowest row. Can run on any thread. Returns false and leaves the pixels
    /// unchanged if there is no valid image.
    /// </summary>
    /// <param name="number">The index of the image, from 0.</param>
    internal bool DecodeImage(int number, Color32[] pixels)
    {
        byte[] file = mFile[mImages[number]];
        ImageResult? image = file.Length == 0 ? null : Texture.DecodeImage(file);
        if (image is null || image.Width != Width || image.Height != Height)
            return false;
        Texture.CopyRowsInReverseOrder(image, pixels);
        return true;
    }
}
