namespace Engine;

/// <summary>
/// A render texture on the GPU. One with a depth buffer smooths edges: it is drawn with several samples a pixel, which
/// are joined when somebody reads it.
/// </summary>
internal sealed unsafe class GpuTarget : GpuResource
{
    private readonly GpuTexture mColor = new();
    private readonly GpuTexture? mDepth;
    private readonly uint mPlain, mSmooth;
    private readonly uint mSmoothColor, mSmoothDepth;
    /// <summary>With the depth of another target, the last one by which this was drawn.</summary>
    private (GpuTexture? Depth, uint Framebuffer) mMixed;
    /// <summary>Which of the joined pictures, colour and depth, are older than what was drawn.</summary>
    private uint mStale;
    private Freshness mFresh;

    public GpuTarget(int width, int height, bool depth, bool highRange, bool smooth)
    {
        (Width, Height, IsHighRange) = (width, height, highRange);
        uint bound = Gpu.Framebuffer;
        uint format = highRange ? GL.RGBA16F : GL.RGBA8;
        // Windows have their colours in this order, and what has the same is copied there as it is.
        mColor.Allocate(width, height, format, GL.BGRA, highRange ? GL.HALF_FLOAT : GL.UNSIGNED_BYTE);
        if (depth)
        {
            mDepth = new GpuTexture();
            mDepth.Allocate(width, height, GL.DEPTH24_STENCIL8, GL.DEPTH_STENCIL, GL.UNSIGNED_INT_24_8);
            mDepth.SetSampling(TextureFilter.Point, TextureWrap.Clamp, mipmaps: false);
        }
        mPlain = MakeFramebuffer(mColor, mDepth);
        if (smooth && Graphics.Samples > 1 && !Graphics.SmoothsLast(width, height))
        {
            mSmoothColor = MakeRenderbuffer(format);
            mSmoothDepth = MakeRenderbuffer(GL.DEPTH24_STENCIL8);
            uint name;
            GL.GenFramebuffers(1, &name);
            mSmooth = name;
            Gpu.BindFramebuffer(name);
            GL.FramebufferRenderbuffer(GL.FRAMEBUFFER, GL.COLOR_ATTACHMENT0, GL.RENDERBUFFER, mSmoothColor);
            GL.FramebufferRenderbuffer(GL.FRAMEBUFFER, GL.DEPTH_STENCIL_ATTACHMENT, GL.RENDERBUFFER, mSmoothDepth);
        }
        // It may be made while something else is drawn that reads it.
        Gpu.BindFramebuffer(bound);
    }

    public int Width { get; }
    public int Height { get; }
    public bool IsHighRange { get; }

    /// <summary>Makes it the target of what is drawn next.</summary>
    /// <param name="depth">Another target of the same size, by whose depth to draw; null for its own.</param>
    public void BindForDrawing(GpuTarget? depth = null)
    {
        mFresh.Begin();
        if (depth != null && depth != this)
        {
            Join(GL.COLOR_BUFFER_BIT);
            depth.Join(GL.DEPTH_BUFFER_BIT);
            Gpu.BindFramebuffer(MixedWith(depth));
            return;
        }
        mStale = mSmooth != 0 ? GL.COLOR_BUFFER_BIT | GL.DEPTH_BUFFER_BIT : 0;
        Gpu.BindFramebuffer(mSmooth != 0 ? mSmooth : mPlain);
    }

    public uint PrepareForReading(TextureFilter filter, TextureWrap wrap)
    {
        Join(GL.COLOR_BUFFER_BIT);
        mFresh.EndBeforeReading();
        mColor.SetSampling(filter, wrap, mipmaps: false);
        return mColor.Name;
    }

    /// <summary>Copies the depth drawn so far; the other one has the same size.</summary>
    public void CopyDepthTo(GpuDepth other) =>
        Gpu.CopyFramebuffer(
            mSmooth != 0 ? mSmooth : mPlain, other.Framebuffer, 0, 0, Width, Height, GL.DEPTH_BUFFER_BIT);

    /// <summary>Takes the colours of a part of another target, or of the window (null).</summary>
    public void CopyFrom(GpuTarget? source, int x, int y)
    {
        source?.Join(GL.COLOR_BUFFER_BIT);
        mFresh.Begin();
        Gpu.CopyFramebuffer(source?.mPlain ?? 0, mPlain, x, y, Width, Height, GL.COLOR_BUFFER_BIT);
    }

    /// <summary>Copies the colours to a place in the window.</summary>
    public void CopyToWindow(int x, int y)
    {
        Join(GL.COLOR_BUFFER_BIT);
        Gpu.CopyFramebuffer(mPlain, 0, 0, 0, Width, Height, GL.COLOR_BUFFER_BIT, x, y);
    }

    /// <summary>Reads the colours as they lie in memory: blue, green, red, alpha.</summary>
    public void Read(Span<uint> pixels)
    {
        Join(GL.COLOR_BUFFER_BIT);
        fixed (uint* start = pixels)
            Gpu.ReadPixels(mPlain, Width, Height, GL.BGRA, start);
    }

    /// <summary>Replaces them, in the same order.</summary>
    public void Write(ReadOnlySpan<uint> pixels)
    {
        GpuFences.EndPart();
        Gpu.BindTexture(Gpu.UPLOAD_UNIT, mColor.Name);
        fixed (uint* start = pixels)
            GL.TexSubImage2D(GL.TEXTURE_2D, 0, 0, 0, Width, Height, GL.BGRA, GL.UNSIGNED_BYTE, start);
    }

    public void ReadPixels(Span<Color32> pixels)
    {
        Join(GL.COLOR_BUFFER_BIT);
        fixed (Color32* start = pixels)
            Gpu.ReadPixels(mPlain, Width, Height, GL.RGBA, start);
    }

    private void Join(uint what)
    {
        if ((mStale & what) == 0)
            return;
        mStale &= ~what;
        Gpu.CopyFramebuffer(mSmooth, mPlain, 0, 0, Width, Height, what);
    }

    private uint MixedWith(GpuTarget depth)
    {
        if (mMixed.Framebuffer != 0 && mMixed.Depth == depth.mDepth)
            return mMixed.Framebuffer;
        Gpu.DeleteFramebuffer(mMixed.Framebuffer);
        mMixed = (depth.mDepth, MakeFramebuffer(mColor, depth.mDepth));
        return mMixed.Framebuffer;
    }

    private static uint MakeFramebuffer(GpuTexture color, GpuTexture? depth)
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

    private uint MakeRenderbuffer(uint format)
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
        Gpu.DeleteFramebuffer(mPlain);
        Gpu.DeleteFramebuffer(mSmooth);
        Gpu.DeleteFramebuffer(mMixed.Framebuffer);
        uint* renderbuffers = stackalloc uint[2] { mSmoothColor, mSmoothDepth };
        GL.DeleteRenderbuffers(2, renderbuffers);
    }
}
