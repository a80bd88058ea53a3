namespace Engine;

/// <summary>Depth without colours: to be drawn, and then read by shaders.</summary>
internal sealed unsafe class GpuDepth : GpuResource
{
    private readonly GpuTexture mTexture = new();

    /// <param name="isCompared">
    /// Reading it says how much of a place lies nearer than what was drawn. Half as many bits are enough for that, and are
    /// cleared and read more quickly. Otherwise it holds what a picture's own depth does.
    /// </param>
    public GpuDepth(int width, int height, bool isCompared = false)
    {
        if (isCompared)
        {
            mTexture.Allocate(width, height, GL.DEPTH_COMPONENT16, GL.DEPTH_COMPONENT, GL.UNSIGNED_SHORT);
            mTexture.CompareDepth();
        }
        else
        {
            mTexture.Allocate(width, height, GL.DEPTH24_STENCIL8, GL.DEPTH_STENCIL, GL.UNSIGNED_INT_24_8);
            mTexture.SetSampling(TextureFilter.Point, TextureWrap.Clamp, mipmaps: false);
        }
        uint bound = Gpu.Framebuffer, name;
        GL.GenFramebuffers(1, &name);
        Framebuffer = name;
        Gpu.BindFramebuffer(name);
        uint attachment = isCompared ? GL.DEPTH_ATTACHMENT : GL.DEPTH_STENCIL_ATTACHMENT;
        GL.FramebufferTexture2D(GL.FRAMEBUFFER, attachment, GL.TEXTURE_2D, mTexture.Name, 0);
        GL.DrawBuffer(GL.NONE);
        GL.ReadBuffer(GL.NONE);
        // It may be made while something else is drawn that reads it.
        Gpu.BindFramebuffer(bound);
    }

    public uint Framebuffer { get; }
    public uint Texture => mTexture.Name;

    protected override void Delete()
    {
        mTexture.Free();
        Gpu.DeleteFramebuffer(Framebuffer);
    }
}
