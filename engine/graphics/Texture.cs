namespace Engine;

public enum TextureFilter { Point, Linear, Trilinear }
public enum TextureWrap { Repeat, Clamp }

/// <summary>A picture. Row 0 of its pixels is the lowest. Reaches the GPU when it is first drawn.</summary>
public class Texture : EngineObject
{
    protected Texture() { }
    public Texture(int width, int height, bool mipmaps = false) => throw new NotImplementedException();

    public virtual int Width => throw new NotImplementedException();
    public virtual int Height => throw new NotImplementedException();
    public TextureFilter Filter { get; set; } = TextureFilter.Linear;
    public TextureWrap Wrap { get; set; } = TextureWrap.Clamp;

    public Color32[] GetPixels() => throw new NotImplementedException();
    public void SetPixels(ReadOnlySpan<Color32> pixels) => throw new NotImplementedException();
    public void SetPixels(int x, int y, int width, int height, ReadOnlySpan<Color32> pixels) => throw new NotImplementedException();
    /// <summary>From the bytes of a .png or .jpg; null when they are neither.</summary>
    public static Texture? Decode(byte[] file) => throw new NotImplementedException();
    public byte[] EncodePng() => throw new NotImplementedException();

    public static Texture White => throw new NotImplementedException();
    public static Texture Black => throw new NotImplementedException();
    /// <summary>A flat normal map.</summary>
    public static Texture Bump => throw new NotImplementedException();
}
