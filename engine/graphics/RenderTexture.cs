namespace Engine;

/// <summary>A picture that cameras and blits draw into.</summary>
public sealed class RenderTexture : Texture
{
    private const int POOL_FRAMES = 10;

    private static readonly List<(RenderTexture Texture, int Frame)> mPool = [];

    private readonly bool mHighRange;
    private bool mIsSampled;
    private GpuTarget? mGpu;

    /// <param name="depthBits">0 for none; any other value gives a full depth buffer, and smooth edges.</param>
    /// <param name="highRange">Keeps colours above 1.</param>
    public RenderTexture(int width, int height, int depthBits = 24, bool highRange = false)
        : this(width, height, depthBits, highRange, isSmooth: depthBits > 0)
    {
    }

    private RenderTexture(int width, int height, int depthBits, bool highRange, bool isSmooth)
    {
        (Width, Height) = Possible(width, height);
        (DepthBits, mHighRange, IsSmooth, mIsSampled) = (depthBits, highRange, isSmooth, isSmooth);
    }

    public override int Width { get; }
    public override int Height { get; }
    public int DepthBits { get; }
    internal (int Width, int Height) Size => (Width, Height);
    /// <summary>Whoever made it wants smooth edges.</summary>
    internal bool IsSmooth { get; }

    /// <summary>Frees its memory; drawn into again, it is made anew.</summary>
    public void Release()
    {
        mGpu?.Free();
        mGpu = null;
    }

    /// <summary>
    /// Whether its smooth edges come of several samples of each pixel, as they do at first. A change loses what is there.
    /// </summary>
    internal void TakeSamples(bool on)
    {
        on &= IsSmooth;
        if (mIsSampled == on)
            return;
        mIsSampled = on;
        Release();
    }

    /// <summary>Waits for the GPU: for captures and tests, not for every frame.</summary>
    public Color32[] ReadPixels()
    {
        var pixels = new Color32[Width * Height];
        if (Gpu.IsReady)
            Target.ReadPixels(pixels);
        return pixels;
    }

    public override Color32[] GetPixels() => ReadPixels();

    /// <summary>One for a moment, out of a pool; its content is whatever was in it.</summary>
    public static RenderTexture GetTemporary(int width, int height, int depthBits = 0, bool highRange = false) =>
        GetTemporary(width, height, depthBits, highRange, isSmooth: depthBits > 0);

    /// <param name="isSmooth">Whether it gets smooth edges, for which it needs depth.</param>
    public static RenderTexture GetTemporary(int width, int height, int depthBits, bool highRange, bool isSmooth)
    {
        (width, height) = Possible(width, height);
        for (int i = mPool.Count - 1; i >= 0; i--)
        {
            RenderTexture texture = mPool[i].Texture;
            if (texture.Width != width || texture.Height != height || texture.mHighRange != highRange)
                continue;
            if (texture.DepthBits != depthBits || texture.IsSmooth != isSmooth)
                continue;
            mPool.RemoveAt(i);
            texture.TakeSamples(true);
            texture.Filter = TextureFilter.Linear;
            texture.Wrap = TextureWrap.Clamp;
            return texture;
        }
        return new RenderTexture(width, height, depthBits, highRange, isSmooth) { Name = "temporary" };
    }

    public static void ReturnTemporary(RenderTexture texture)
    {
        if (texture == null)
            return;
        foreach ((RenderTexture free, _) in mPool)
            if (ReferenceEquals(free, texture))
                return;
        mPool.Add((texture, Time.Frame));
    }

    /// <summary>Lets go what no one has asked for in a while.</summary>
    internal static void TrimPool(bool all = false)
    {
        for (int i = mPool.Count - 1; i >= 0; i--)
        {
            if (!all && Time.Frame - mPool[i].Frame <= POOL_FRAMES)
                continue;
            mPool[i].Texture.Release();
            mPool.RemoveAt(i);
        }
    }

    /// <summary>Its side on the GPU; only with a window.</summary>
    internal GpuTarget Target
    {
        get
        {
            if (mGpu is { IsLost: false })
                return mGpu;
            return mGpu = new GpuTarget(Width, Height, DepthBits > 0, mHighRange, mIsSampled);
        }
    }

    /// <summary>The nearest size that there can be: graphics cards fail in their own ways at anything else.</summary>
    internal static (int Width, int Height) Possible(int width, int height)
    {
        (width, height) = (Math.Clamp(width, 1, LARGEST_SIDE), Math.Clamp(height, 1, LARGEST_SIDE));
        return (width, (int)Math.Min(height, MOST_PIXELS / width));
    }

    internal override uint Upload() => Target.PrepareForReading(Filter, Wrap);

    internal override void Released() => Release();
}
