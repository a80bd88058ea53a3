namespace Engine;

/// <summary>Depth without colours: to be drawn, and then read by shaders.</summary>
internal sealed unsafe class GpuDepth : GpuResource
{
    private readonly GpuTexture mTexture = new();

    public GpuDepth(int width, int height)
    {
        mTexture.Allocate(width, height, GL.DEPTH24_STENCIL8, GL.DEPTH_STENCIL, GL.UNSIGNED_INT_24_8);
        mTexture.SetSampling(TextureFilter.Point, TextureWrap.Clamp, mipmaps: false);
        uint bound = Gpu.Framebuffer, name;
        GL.GenFramebuffers(1, &name);
        Framebuffer = name;
        Gpu.BindFramebuffer(name);
        GL.FramebufferTexture2D(GL.FRAMEBUFFER, GL.DEPTH_STENCIL_ATTACHMENT, GL.TEXTURE_2D, mTexture.Name, 0);
        GL.DrawBuffer(GL.NONE);
        GL.ReadBuffer(GL.NONE);
        // It may be made while something else is drawn that reads it.
        Gpu.BindFramebuffer(bound);
    }

    public uint Framebuffer { get; }
    public uint Texture => mTexture.Name;

    /// <summary>Reading it then says how much of a place lies nearer than what was drawn.</summary>
    public void Compare() => mTexture.CompareDepth();

    protected override void Delete()
    {
        mTexture.Free();
        Gpu.DeleteFramebuffer(Framebuffer);
    }
}
