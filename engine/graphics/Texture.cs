using StbImageSharp;
using StbImageWriteSharp;

namespace Engine;

public enum TextureFilter { Point, Linear, Trilinear }
public enum TextureWrap { Repeat, Clamp }

/// <summary>A picture. Row 0 of its pixels is the lowest. Reaches the GPU when it is first drawn.</summary>
public class Texture : EngineObject
{
    /// <summary>Graphics cards draw no larger ones, and a damaged file may say that it needs all memory.</summary>
    protected const int LARGEST_SIDE = 16384;
    protected const long MOST_PIXELS = 64 << 20;

    private static Texture? mWhite, mBlack, mBump;

    private Color32[] mPixels = [];
    private readonly bool mMipmaps;
    private int mWidth, mHeight;
    private GpuTexture? mGpu;
    /// <summary>The rows that the GPU doesn't have yet.</summary>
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
    public TextureFilter Filter { get; set => Set(ref field, value); } = TextureFilter.Linear;
    public TextureWrap Wrap { get; set => Set(ref field, value); } = TextureWrap.Clamp;

    /// <summary>Grows with every change that one may see.</summary>
    internal int Version { get; private set; }

    /// <summary>What shaders get in place of a picture that isn't there.</summary>
    public static Texture White => Plain(ref mWhite, "white", new(255, 255, 255));
    public static Texture Black => Plain(ref mBlack, "black", new(0, 0, 0));
    /// <summary>A flat normal map.</summary>
    public static Texture Bump => Plain(ref mBump, "bump", new(128, 128, 255));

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

    /// <summary>Keeps what fits of the picture, at its lower left.</summary>
    internal void Resize(int width, int height)
    {
        var pixels = new Color32[width * height];
        for (int row = 0; row < Math.Min(height, Height); row++)
            mPixels.AsSpan(row * Width, Math.Min(width, Width)).CopyTo(pixels.AsSpan(row * width));
        (mWidth, mHeight, mPixels) = (width, height, pixels);
        Version++;
        mGpu?.Free();
        mGpu = null;
    }

    /// <summary>From the bytes of a .png or .jpg; null when they are neither.</summary>
    public static Texture? Decode(byte[] file) => Decode(file, mipmaps: false);

    internal static Texture? Decode(byte[] file, bool mipmaps) =>
        Unpack(file) is { } image ? FromImage(image, mipmaps) : null;

    /// <summary>The slow part, for any thread; null when the file is neither .png nor .jpg.</summary>
    internal static ImageResult? Unpack(byte[] file)
    {
        try
        {
            return ImageInfo.FromStream(new ImageStream(file)) is { } info && CanBe(info.Width, info.Height)
                ? ImageResult.FromStream(new ImageStream(file), StbImageSharp.ColorComponents.RedGreenBlueAlpha)
                : null;
        }
        // The decoder says so in exceptions of many types, for a damaged file also in that of a wrong index.
        catch (Exception)
        {
            return null;
        }
    }

    private static bool CanBe(long width, long height) =>
        Math.Max(width, height) <= LARGEST_SIDE && width * height <= MOST_PIXELS;

    internal static Texture FromImage(ImageResult image, bool mipmaps)
    {
        var texture = new Texture(image.Width, image.Height, mipmaps);
        CopyRows(image, texture.mPixels);
        return texture;
    }

    /// <summary>Files begin with the highest row.</summary>
    internal static void CopyRows(ImageResult image, Span<Color32> pixels)
    {
        ReadOnlySpan<Color32> rows = System.Runtime.InteropServices.MemoryMarshal.Cast<byte, Color32>(image.Data);
        for (int y = 0; y < image.Height; y++)
            rows.Slice(y * image.Width, image.Width).CopyTo(pixels[((image.Height - 1 - y) * image.Width)..]);
    }

    public byte[] EncodePng() => EncodePng(Width, Height, GetPixels());

    /// <param name="pixels">Row 0 the lowest.</param>
    internal static byte[] EncodePng(int width, int height, Color32[] pixels)
    {
        var topDown = new byte[pixels.Length * 4];
        ReadOnlySpan<byte> bytes = System.Runtime.InteropServices.MemoryMarshal.AsBytes<Color32>(pixels);
        int row = width * 4;
        for (int y = 0; y < height; y++)
            bytes.Slice(y * row, row).CopyTo(topDown.AsSpan((height - 1 - y) * row));
        using var stream = new MemoryStream();
        var kind = StbImageWriteSharp.ColorComponents.RedGreenBlueAlpha;
        new ImageWriter().WritePng(topDown, width, height, kind, stream);
        return stream.ToArray();
    }

    /// <summary>The GPU's name for it as it is now; only with a window.</summary>
    internal virtual uint Upload()
    {
        if (mGpu is null or { IsLost: true })
        {
            mGpu = new GpuTexture();
            (mDirtyFrom, mDirtyTo) = (0, Height);
            mGpu.Allocate(Width, Height, GL.RGBA8, GL.RGBA, GL.UNSIGNED_BYTE);
        }
        if (mDirtyFrom < mDirtyTo)
        {
            mGpu.Write(mDirtyFrom, Width, mDirtyTo - mDirtyFrom, mPixels.AsSpan(mDirtyFrom * Width), mMipmaps);
            mDirtyFrom = mDirtyTo = 0;
        }
        mGpu.SetSampling(Filter, Wrap, mMipmaps);
        return mGpu.Name;
    }

    internal override void Released()
    {
        mGpu?.Free();
        mGpu = null;
    }

    private void Set<T>(ref T field, T value)
    {
        field = value;
        Version++;
    }

    private static Texture Plain(ref Texture? texture, string name, Color32 color)
    {
        if (texture != null)
            return texture;
        texture = new Texture(4, 4) { Name = name };
        Array.Fill(texture.mPixels, color);
        return texture;
    }
}
