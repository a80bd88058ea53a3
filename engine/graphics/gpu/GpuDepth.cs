namespace Engine;

/// <summary>A depth buffer without colours, which shaders can read after something was drawn into it.</summary>
internal sealed unsafe class GpuDepth : GpuResource
{
    private readonly GpuTexture mTexture = new();

    /// <param name="isCompared">
    /// True for a shadow map. A shader then compares a depth of its own with the buffer, and reads a number from 0
    /// (behind what was drawn) to 1 (in front of it). Such a buffer needs half the bits and is faster. False for a
    /// buffer with the same format as the depth of a render texture.
    /// </param>
    public GpuDepth(int width, int height, bool isCompared = false)
    {
        if (isCompared)
        {
            mTexture.Allocate(width, height, GL.DEPTH_COMPONENT16, GL.DEPTH_COMPONENT, GL.UNSIGNED_SHORT);
            mTexture.EnableDepthComparison();
        }
        else
        {
            mTexture.Allocate(width, height, GL.DEPTH24_STENCIL8, GL.DEPTH_STENCIL, GL.UNSIGNED_INT_24_8);
            mTexture.SetSampling(TextureFilter.Point, TextureWrap.Clamp, mipmaps: false);
        }
        uint previousFramebuffer = Gpu.Framebuffer, name;
        GL.GenFramebuffers(1, &name);
        Framebuffer = name;
        Gpu.BindFramebuffer(name);
        uint attachment = isCompared ? GL.DEPTH_ATTACHMENT : GL.DEPTH_STENCIL_ATTACHMENT;
        GL.FramebufferTexture2D(GL.FRAMEBUFFER, attachment, GL.TEXTURE_2D, mTexture.Name, 0);
        GL.DrawBuffer(GL.NONE);
        GL.ReadBuffer(GL.NONE);
        // The buffer may be created while another target is drawn to, so bind that target again.
        Gpu.BindFramebuffer(previousFramebuffer);
    }

    public uint Framebuffer { get; }
    public uint Texture => mTexture.Name;

    protected override void Delete()
    {
        mTexture.Free();
        Gpu.DeleteFramebuffer(Framebuffer);
    }
}
