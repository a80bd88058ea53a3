using StbImageSharp;
using StbImageWriteSharp;

namespace Engine;

public enum TextureFilter { Point, Linear, Trilinear }
public enum TextureWrap { Repeat, Clamp }

/// <summary>
/// An image. The first row of its pixels is the lowest one. The pixels are sent to the GPU when the image is first
/// drawn.
/// </summary>
public class Texture : EngineObject
{
    /// <summary>
    /// The largest width or height that graphics cards support. The limits also protect against damaged files that
    /// claim a huge size.
    /// </summary>
    protected const int MAX_SIDE = 16384;
    protected const long MAX_PIXELS = 64 << 20;

    private static Texture? mWhite, mBlack, mBump;

    private Color32[] mPixels = [];
    private readonly bool mMipmaps;
    private int mWidth, mHeight;
    private GpuTexture? mGpuTexture;
    /// <summary>
    /// The rows that have changed since they were last sent to the GPU: from the first number up to, but not including,
    /// the second one.
    /// </summary>
    private int mDirtyFrom, mDirtyTo;

    protected Texture() { }

    public Texture(int width, int height, bool mipmaps = false)
    {
        ArgumentOutOfRangeException.ThrowIfLessThan(width, 1);
        ArgumentOutOfRangeException.ThrowIfLessThan(height, 1);
        (mWidth, mHeight, mMipmaps) = (width, height, mipmaps);
        mPixels = new Color32[width * height];
        mDirtyTo = height;
    }

    public virtual int Width => mWidth;
    public virtual int Height => mHeight;
    public TextureFilter Filter { get; set => SetField(ref field, value); } = TextureFilter.Linear;
    public TextureWrap Wrap { get; set => SetField(ref field, value); } = TextureWrap.Clamp;

    /// <summary>Increases with every visible change.</summary>
    internal int Version { get; private set; }

    /// <summary>A white texture, which shaders receive if a texture is missing.</summary>
    public static Texture White => GetOrCreatePlain(ref mWhite, "white", new(255, 255, 255));
    public static Texture Black => GetOrCreatePlain(ref mBlack, "black", new(0, 0, 0));
    /// <summary>A normal map of a flat surface.</summary>
    public static Texture Bump => GetOrCreatePlain(ref mBump, "bump", new(128, 128, 255));

    public virtual Color32[] GetPixels() => [.. mPixels];

    public void SetPixels(ReadOnlySpan<Color32> pixels) => SetPixels(0, 0, Width, Height, pixels);

    public void SetPixels(int x, int y, int width, int height, ReadOnlySpan<Color32> pixels)
    {
        if (x < 0 || y < 0 || x + width > Width || y + height > Height || pixels.Length < width * height)
            throw new ArgumentException(
                $"{pixels.Length} pixels for {width} x {height} at ({x}, {y}) don't fit into {Width} x {Height}.");
        for (int row = 0; row < height; row++)
            pixels.Slice(row * width, width).CopyTo(mPixels.AsSpan((y + row) * Width + x));
        Version++;
        bool isClean = mDirtyFrom >= mDirtyTo;
        mDirtyFrom = isClean ? y : Math.Min(mDirtyFrom, y);
        mDirtyTo = isClean ? y + height : Math.Max(mDirtyTo, y + height);
    }

    /// <summary>Changes the size. Keeps the part of the image that fits, from the lower left.</summary>
    internal void Resize(int width, int height)
    {
        var pixels = new Color32[width * height];
        for (int row = 0; row < Math.Min(height, Height); row++)
            mPixels.AsSpan(row * Width, Math.Min(width, Width)).CopyTo(pixels.AsSpan(row * width));
        (mWidth, mHeight, mPixels) = (width, height, pixels);
        Version++;
        mGpuTexture?.Free();
        mGpuTexture = null;
    }

    /// <summary>Creates a texture from the bytes of a .png or .jpg file. Returns null if the file is neither.</summary>
    public static Texture? Decode(byte[] file) => Decode(file, mipmaps: false);

    internal static Texture? Decode(byte[] file, bool mipmaps)
    {
        ImageResult? image = DecodeImage(file);
        return image is null ? null : FromImage(image, mipmaps);
    }

    /// <summary>
    /// Decodes an image file, which is the slow part of loading and can run on any thread. Returns null if the file is
    /// neither .png nor .jpg.
    /// </summary>
    internal static ImageResult? DecodeImage(byte[] file)
    {
        try
        {
            ImageInfo? info = ImageInfo.FromStream(new ImageStream(file));
            if (info is null || !IsValidSize(info.Value.Width, info.Value.Height))
                return null;
            return ImageResult.FromStream(new ImageStream(file), StbImageSharp.ColorComponents.RedGreenBlueAlpha);
        }
        // The decoder throws exceptions of many types, for damaged files even an IndexOutOfRangeException.
        catch (Exception)
        {
            return null;
        }
    }

    private static bool IsValidSize(long width, long height) =>
        Math.Max(width, height) <= MAX_SIDE && width * height <= MAX_PIXELS;

    internal static Texture FromImage(ImageResult image, bool mipmaps)
    {
        var texture = new Texture(image.Width, image.Height, mipmaps);
        CopyRowsInReverseOrder(image, texture.mPixels);
        return texture;
    }

    /// <summary>Copies the pixels and reverses the order of the rows, because image files start with the top row.</summary>
    internal static void CopyRowsInReverseOrder(ImageResult image, Span<Color32> pixels)
    {
        ReadOnlySpan<Color32> rows = System.Runtime.InteropServices.MemoryMarshal.Cast<byte, Color32>(image.Data);
        for (int y = 0; y < image.Height; y++)
            rows.Slice(y * image.Width, image.Width).CopyTo(pixels[((image.Height - 1 - y) * image.Width)..]);
    }

    public byte[] EncodePng() => EncodePng(Width, Height, GetPixels());

    /// <param name="pixels">The pixels, starting with the lowest row.</param>
    internal static byte[] EncodePng(int width, int height, Color32[] pixels)
    {
        const int BYTES_PER_PIXEL = 4;

        var topDown = new byte[pixels.Length * BYTES_PER_PIXEL];
        ReadOnlySpan<byte> bytes = System.Runtime.InteropServices.MemoryMarshal.AsBytes<Color32>(pixels);
        int rowLength = width * BYTES_PER_PIXEL;
        for (int y = 0; y < height; y++)
            bytes.Slice(y * rowLength, rowLength).CopyTo(topDown.AsSpan((height - 1 - y) * rowLength));
        using var stream = new MemoryStream();
        var kind = StbImageWriteSharp.ColorComponents.RedGreenBlueAlpha;
        new ImageWriter().WritePng(topDown, width, height, kind, stream);
        return stream.ToArray();
    }

    /// <summary>Sends changed pixels to the GPU, and returns the texture's OpenGL name. Requires a window.</summary>
    internal virtual uint Upload()
    {
        if (mGpuTexture is null or { IsLost: true })
        {
            mGpuTexture = new GpuTexture();
            (mDirtyFrom, mDirtyTo) = (0, Height);
            mGpuTexture.Allocate(Width, Height, GL.RGBA8, GL.RGBA, GL.UNSIGNED_BYTE);
        }
        if (mDirtyFrom < mDirtyTo)
        {
            mGpuTexture.WriteRows(mDirtyFrom, Width, mDirtyTo - mDirtyFrom, mPixels.AsSpan(mDirtyFrom * Width), mMipmaps);
            mDirtyFrom = mDirtyTo = 0;
        }
        mGpuTexture.SetSampling(Filter, Wrap, mMipmaps);
        return mGpuTexture.Name;
    }

    internal override void OnReleased()
    {
        mGpuTexture?.Free();
        mGpuTexture = null;
    }

    private void SetField<T>(ref T field, T value)
    {
        field = value;
        Version++;
    }

    private static Texture GetOrCreatePlain(ref Texture? texture, string name, Color32 color)
    {
        if (texture != null)
            return texture;
        texture = new Texture(4, 4) { Name = name };
        Array.Fill(texture.mPixels, color);
        return texture;
    }
}
