namespace Engine;

/// <summary>A list of vectors on the GPU that shaders read by index.</summary>
internal sealed unsafe class TexelBuffer : GpuResource
{
    private readonly uint mBuffer, mTexture;
    private nint mCapacity;

    public TexelBuffer()
    {
        uint buffer, texture;
        GL.GenBuffers(1, &buffer);
        GL.GenTextures(1, &texture);
        (mBuffer, mTexture) = (buffer, texture);
    }

    /// <summary>Replaces the content, and binds the list to a texture unit for shaders.</summary>
    public void Write(ReadOnlySpan<Vector4> values, int unit)
    {
        nint bytes = Math.Max(1, values.Length) * sizeof(Vector4);
        GL.BindBuffer(GL.TEXTURE_BUFFER, mBuffer);
        if (bytes > mCapacity)
            mCapacity = Math.Max(bytes, mCapacity * 3 / 2);
        // Allocate new memory each time, because the GPU may still be reading the old one.
        GL.BufferData(GL.TEXTURE_BUFFER, mCapacity, null, GL.STREAM_DRAW);
        fixed (Vector4* start = values)
            if (!values.IsEmpty)
                GL.BufferSubData(GL.TEXTURE_BUFFER, 0, bytes, start);
        Gpu.BindTexture(unit, mTexture, GL.TEXTURE_BUFFER);
        GL.TexBuffer(GL.TEXTURE_BUFFER, GL.RGBA32F, mBuffer);
    }

    protected override void Delete()
    {
        uint buffer = mBuffer, texture = mTexture;
        Gpu.ForgetTexture(texture);
        GL.DeleteTextures(1, &texture);
        GL.DeleteBuffers(1, &buffer);
    }
}
