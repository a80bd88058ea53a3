namespace Engine;

/// <summary>A texture's pixels on the GPU.</summary>
internal sealed unsafe class GpuTexture : GpuResource
{
    private readonly uint mName;
    private (TextureFilter, TextureWrap)? mSampling;

    public GpuTexture()
    {
        uint name;
        GL.GenTextures(1, &name);
        mName = name;
    }

    public uint Name => mName;

    public void Allocate(int width, int height, uint format, uint dataFormat, uint dataType)
    {
        Gpu.BindTexture(Gpu.UPLOAD_UNIT, mName);
        GL.TexImage2D(GL.TEXTURE_2D, 0, (int)format, width, height, 0, dataFormat, dataType, null);
    }

    /// <summary>Replaces whole rows of pixels.</summary>
    public void WriteRows(int firstRow, int width, int rows, ReadOnlySpan<Color32> pixels, bool mipmaps)
    {
        GpuFences.EndPart();
        Gpu.BindTexture(Gpu.UPLOAD_UNIT, mName);
        fixed (Color32* start = pixels)
            GL.TexSubImage2D(GL.TEXTURE_2D, 0, 0, firstRow, width, rows, GL.RGBA, GL.UNSIGNED_BYTE, start);
        if (mipmaps)
            GL.GenerateMipmap(GL.TEXTURE_2D);
    }

    /// <summary>Sets how shaders read the texture.</summary>
    /// <param name="mipmaps">True if the texture has mipmaps. This is the same in all calls for a texture.</param>
    public void SetSampling(TextureFilter filter, TextureWrap wrap, bool mipmaps)
    {
        if (mSampling == (filter, wrap))
            return;
        mSampling = (filter, wrap);
        uint magnified = filter == TextureFilter.Point ? GL.NEAREST : GL.LINEAR;
        uint reduced = magnified;
        if (mipmaps && filter != TextureFilter.Point)
            reduced = filter == TextureFilter.Trilinear ? GL.LINEAR_MIPMAP_LINEAR : GL.LINEAR_MIPMAP_NEAREST;
        uint edge = wrap == TextureWrap.Repeat ? GL.REPEAT : GL.CLAMP_TO_EDGE;
        Gpu.BindTexture(Gpu.UPLOAD_UNIT, mName);
        GL.TexParameteri(GL.TEXTURE_2D, GL.TEXTURE_MAG_FILTER, (int)magnified);
        GL.TexParameteri(GL.TEXTURE_2D, GL.TEXTURE_MIN_FILTER, (int)reduced);
        GL.TexParameteri(GL.TEXTURE_2D, GL.TEXTURE_WRAP_S, (int)edge);
        GL.TexParameteri(GL.TEXTURE_2D, GL.TEXTURE_WRAP_T, (int)edge);
    }

    /// <summary>
    /// Makes shaders compare a depth of their own with this depth texture. They then read a number from 0 (behind what
    /// was drawn) to 1 (in front of it).
    /// </summary>
    public void EnableDepthComparison()
    {
        SetSampling(TextureFilter.Linear, TextureWrap.Clamp, mipmaps: false);
        GL.TexParameteri(GL.TEXTURE_2D, GL.TEXTURE_COMPARE_MODE, (int)GL.COMPARE_REF_TO_TEXTURE);
    }

    protected override void Delete()
    {
        uint name = mName;
        Gpu.ForgetTexture(name);
        GL.DeleteTextures(1, &name);
    }
}
