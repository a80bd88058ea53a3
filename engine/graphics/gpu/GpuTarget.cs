namespace Engine;

/// <summary>
/// A render texture on the GPU. With smooth edges it has several samples per pixel. They are combined when the texture
/// is read.
/// </summary>
internal sealed unsafe class GpuTarget : GpuResource
{
    private readonly GpuTexture mColor = new();
    private readonly GpuTexture? mDepth;
    private readonly uint mFramebuffer, mMultisampledFramebuffer;
    private readonly uint mMultisampledColor, mMultisampledDepth;
    /// <summary>
    /// A framebuffer with the colours of this target and the depth of another one, kept from the last time that it was
    /// needed.
    /// </summary>
    private (GpuTexture? Depth, uint Framebuffer) mFramebufferWithDepth;
    /// <summary>
    /// The bits of the buffers (colour, depth) whose samples must be combined again, because something was drawn.
    /// </summary>
    private uint mUncombined;
    private ReadTracker mReadTracker;

    /// <param name="depth">True for a depth buffer.</param>
    /// <param name="smooth">True for several samples per pixel, if images of this size are multisampled at all.</param>
    public GpuTarget(int width, int height, bool depth, bool highRange, bool smooth)
    {
        Width = width;
        Height = height;
        IsHighRange = highRange;
        uint previousFramebuffer = Gpu.Framebuffer;
        uint format = highRange ? GL.RGBA16F : GL.RGBA8;
        // The window stores its colours as blue, green, red and alpha. With the same order here, copying to the window
        // needs no conversion.
        mColor.Allocate(width, height, format, GL.BGRA, highRange ? GL.HALF_FLOAT : GL.UNSIGNED_BYTE);
        if (depth)
        {
            mDepth = new GpuTexture();
            mDepth.Allocate(width, height, GL.DEPTH24_STENCIL8, GL.DEPTH_STENCIL, GL.UNSIGNED_INT_24_8);
            mDepth.SetSampling(TextureFilter.Point, TextureWrap.Clamp, mipmaps: false);
        }
        mFramebuffer = CreateFramebuffer(mColor, mDepth);
        bool isMultisampled = smooth && Graphics.Samples > 1 && !Graphics.IsSmoothedAfterDrawing(width, height);
        if (isMultisampled)
        {
            mMultisampledColor = CreateRenderbuffer(format);
            mMultisampledDepth = CreateRenderbuffer(GL.DEPTH24_STENCIL8);
            uint name;
            GL.GenFramebuffers(1, &name);
            mMultisampledFramebuffer = name;
            Gpu.BindFramebuffer(name);
            GL.FramebufferRenderbuffer(GL.FRAMEBUFFER, GL.COLOR_ATTACHMENT0, GL.RENDERBUFFER, mMultisampledColor);
            GL.FramebufferRenderbuffer(GL.FRAMEBUFFER, GL.DEPTH_STENCIL_ATTACHMENT, GL.RENDERBUFFER, mMultisampledDepth);
        }
        // The target may be created while another one is drawn to, so bind that one again.
        Gpu.BindFramebuffer(previousFramebuffer);
    }

    public int Width { get; }
    public int Height { get; }
    public bool IsHighRange { get; }

    private bool IsMultisampled => mMultisampledFramebuffer != 0;
    /// <summary>
    /// The framebuffer to draw into: the one with several samples per pixel, or the normal one if there is no other.
    /// </summary>
    private uint DrawingFramebuffer => IsMultisampled ? mMultisampledFramebuffer : mFramebuffer;

    /// <summary>Makes this the target for the next draw calls.</summary>
    /// <param name="depth">Another target of the same size whose depth buffer is used; null for this target's own.</param>
    public void BindForDrawing(GpuTarget? depth = null)
    {
        mReadTracker.MarkDrawn();
        if (depth != null && depth != this)
        {
            // Only the combined samples of both targets can be used together, so combine them first.
            CombineSamples(GL.COLOR_BUFFER_BIT);
            depth.CombineSamples(GL.DEPTH_BUFFER_BIT);
            Gpu.BindFramebuffer(GetFramebufferWithDepth(depth));
            return;
        }
        mUncombined = IsMultisampled ? GL.COLOR_BUFFER_BIT | GL.DEPTH_BUFFER_BIT : 0;
        Gpu.BindFramebuffer(DrawingFramebuffer);
    }

    /// <summary>Call this before a shader reads the target. Returns the OpenGL name of its texture.</summary>
    public uint PrepareForReading(TextureFilter filter, TextureWrap wrap)
    {
        CombineSamples(GL.COLOR_BUFFER_BIT);
        mReadTracker.PrepareForReading();
        mColor.SetSampling(filter, wrap, mipmaps: false);
        return mColor.Name;
    }

    /// <summary>Copies the depth that was drawn so far to a buffer of the same size.</summary>
    public void CopyDepthTo(GpuDepth other) =>
        Gpu.CopyFramebuffer(DrawingFramebuffer, other.Framebuffer, x: 0, y: 0, Width, Height, GL.DEPTH_BUFFER_BIT);

    /// <summary>Copies the colours of an area of another target or of the window (null).</summary>
    /// <param name="x">The left edge of the area; <paramref name="y"/> is its lower edge.</param>
    public void CopyFrom(GpuTarget? source, int x, int y)
    {
        source?.CombineSamples(GL.COLOR_BUFFER_BIT);
        mReadTracker.MarkDrawn();
        Gpu.CopyFramebuffer(source?.mFramebuffer ?? 0, mFramebuffer, x, y, Width, Height, GL.COLOR_BUFFER_BIT);
    }

    /// <summary>Copies the colours to a position in the window.</summary>
    public void CopyToWindow(int x, int y)
    {
        CombineSamples(GL.COLOR_BUFFER_BIT);
        const uint WINDOW = 0;
        Gpu.CopyFramebuffer(mFramebuffer, WINDOW, x: 0, y: 0, Width, Height, GL.COLOR_BUFFER_BIT, toX: x, toY: y);
    }

    /// <summary>Reads the colours in the order that they have in memory: blue, green, red, alpha.</summary>
    public void ReadBgra(Span<uint> pixels)
    {
        CombineSamples(GL.COLOR_BUFFER_BIT);
        fixed (uint* start = pixels)
            Gpu.ReadPixels(mFramebuffer, Width, Height, GL.BGRA, start);
    }

    /// <summary>Replaces the colours, which must be in the same order as in <see cref="ReadBgra"/>.</summary>
    public void WriteBgra(ReadOnlySpan<uint> pixels)
    {
        GpuFences.EndPart();
        Gpu.BindTexture(Gpu.UPLOAD_UNIT, mColor.Name);
        fixed (uint* start = pixels)
            GL.TexSubImage2D(GL.TEXTURE_2D, 0, 0, 0, Width, Height, GL.BGRA, GL.UNSIGNED_BYTE, start);
    }

    public void ReadPixels(Span<Color32> pixels)
    {
        CombineSamples(GL.COLOR_BUFFER_BIT);
        fixed (Color32* start = pixels)
            Gpu.ReadPixels(mFramebuffer, Width, Height, GL.RGBA, start);
    }

    /// <summary>
    /// Combines the samples of each pixel to one value, if something was drawn since this was done last. Without
    /// multisampling, this does nothing.
    /// </summary>
    private void CombineSamples(uint bufferBits)
    {
        if ((mUncombined & bufferBits) == 0)
            return;
        mUncombined &= ~bufferBits;
        Gpu.CopyFramebuffer(mMultisampledFramebuffer, mFramebuffer, x: 0, y: 0, Width, Height, bufferBits);
    }

    /// <summary>Returns a framebuffer with the colours of this target and the depth of another one.</summary>
    private uint GetFramebufferWithDepth(GpuTarget depth)
    {
        if (mFramebufferWithDepth.Framebuffer != 0 && mFramebufferWithDepth.Depth == depth.mDepth)
            return mFramebufferWithDepth.Framebuffer;
        Gpu.DeleteFramebuffer(mFramebufferWithDepth.Framebuffer);
        mFramebufferWithDepth = (depth.mDepth, CreateFramebuffer(mColor, depth.mDepth));
        return mFramebufferWithDepth.Framebuffer;
    }

    private static uint CreateFramebuffer(GpuTexture color, GpuTexture? depth)
    {
        uint name;
        GL.GenFramebuffers(1, &name);
        Gpu.BindFramebuffer(name);
        GL.FramebufferTexture2D(GL.FRAMEBUFFER, GL.COLOR_ATTACHMENT0, GL.TEXTURE_2D, color.Name, 0);
        if (depth is not null)
            GL.FramebufferTexture2D(GL.FRAMEBUFFER, GL.DEPTH_STENCIL_ATTACHMENT, GL.TEXTURE_2D, depth.Name, 0);
        if (GL.CheckFramebufferStatus(GL.FRAMEBUFFER) != GL.FRAMEBUFFER_COMPLETE)
            Log.Error("The graphics driver can't draw into a texture like this; what is drawn there is lost.");
        return name;
    }

    private uint CreateRenderbuffer(uint format)
    {
        uint name;
        GL.GenRenderbuffers(1, &name);
        GL.BindRenderbuffer(GL.RENDERBUFFER, name);
        GL.RenderbufferStorageMultisample(GL.RENDERBUFFER, Graphics.Samples, format, Width, Height);
        return name;
    }

    protected override void Delete()
    {
        mColor.Free();
        mDepth?.Free();
        Gpu.DeleteFramebuffer(mFramebuffer);
        Gpu.DeleteFramebuffer(mMultisampledFramebuffer);
        Gpu.DeleteFramebuffer(mFramebufferWithDepth.Framebuffer);
        uint* renderbuffers = stackalloc uint[2] { mMultisampledColor, mMultisampledDepth };
        GL.DeleteRenderbuffers(2, renderbuffers);
    }
}
