namespace Engine;

/// <summary>A texture that cameras and <see cref="Graphics.Blit"/> draw into.</summary>
public sealed class RenderTexture : Texture
{
    private const int MAX_UNUSED_FRAMES = 10;

    private static readonly List<(RenderTexture Texture, int Frame)> mPool = [];

    private readonly bool mHighRange;
    private bool mIsMultisampled;
    private GpuTarget? mGpuTarget;

    /// <param name="depthBits">
    /// 0 for no depth buffer. With any other value, the texture has smooth edges and a depth buffer of 24 bits.
    /// </param>
    /// <param name="highRange">True to keep colour values above 1.</param>
    public RenderTexture(int width, int height, int depthBits = 24, bool highRange = false)
        : this(width, height, depthBits, highRange, isSmooth: depthBits > 0)
    {
    }

    private RenderTexture(int width, int height, int depthBits, bool highRange, bool isSmooth)
    {
        (Width, Height) = ClampSize(width, height);
        DepthBits = depthBits;
        mHighRange = highRange;
        IsSmooth = isSmooth;
        mIsMultisampled = isSmooth;
    }

    public override int Width { get; }
    public override int Height { get; }
    public int DepthBits { get; }
    internal (int Width, int Height) Size => (Width, Height);
    /// <summary>True if smooth edges were requested for the texture.</summary>
    internal bool IsSmooth { get; }

    /// <summary>Frees the GPU memory. It is allocated again when something is drawn into the texture.</summary>
    public void Release()
    {
        mGpuTarget?.Free();
        mGpuTarget = null;
    }

    /// <summary>
    /// Enables or disables multisampling, which is enabled at first if the texture has smooth edges. A change clears
    /// the content.
    /// </summary>
    internal void SetMultisampling(bool on)
    {
        bool isMultisampled = on && IsSmooth;
        if (mIsMultisampled == isMultisampled)
            return;
        mIsMultisampled = isMultisampled;
        Release();
    }

    /// <summary>
    /// Reads the pixels from the GPU and waits for it. Use this for screenshots and tests, not in every frame.
    /// </summary>
    public Color32[] ReadPixels()
    {
        var pixels = new Color32[Width * Height];
        if (Gpu.IsReady)
            GpuTarget.ReadPixels(pixels);
        return pixels;
    }

    public override Color32[] GetPixels() => ReadPixels();

    /// <summary>
    /// Takes a texture from a pool. Its content is undefined. Give it back with <see cref="ReturnTemporary"/>.
    /// </summary>
    public static RenderTexture GetTemporary(int width, int height, int depthBits = 0, bool highRange = false) =>
        GetTemporary(width, height, depthBits, highRange, isSmooth: depthBits > 0);

    /// <param name="isSmooth">True for smooth edges, which require a depth buffer.</param>
    public static RenderTexture GetTemporary(int width, int height, int depthBits, bool highRange, bool isSmooth)
    {
        (width, height) = ClampSize(width, height);
        for (int i = mPool.Count - 1; i >= 0; i--)
        {
            RenderTexture texture = mPool[i].Texture;
            bool hasSameSize = texture.Width == width && texture.Height == height;
            bool hasSameFormat = texture.mHighRange == highRange && texture.DepthBits == depthBits && texture.IsSmooth == isSmooth;
            if (!hasSameSize || !hasSameFormat)
                continue;
            mPool.RemoveAt(i);
            // The previous user may have changed these settings.
            texture.SetMultisampling(true);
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
        // Ignore a texture that was already given back. Two callers would get it otherwise.
        foreach ((RenderTexture pooled, _) in mPool)
            if (ReferenceEquals(pooled, texture))
                return;
        mPool.Add((texture, Time.Frame));
    }

    /// <summary>Frees the pooled textures that weren't used for some frames, or all pooled textures.</summary>
    internal static void TrimPool(bool all = false)
    {
        for (int i = mPool.Count - 1; i >= 0; i--)
        {
            if (!all && Time.Frame - mPool[i].Frame <= MAX_UNUSED_FRAMES)
                continue;
            mPool[i].Texture.Release();
            mPool.RemoveAt(i);
        }
    }

    /// <summary>The texture on the GPU, created by the first access. Requires a window.</summary>
    internal GpuTarget GpuTarget
    {
        get
        {
            if (mGpuTarget is null or { IsLost: true })
                mGpuTarget = new GpuTarget(Width, Height, depth: DepthBits > 0, mHighRange, mIsMultisampled);
            return mGpuTarget;
        }
    }

    /// <summary>
    /// Returns the nearest size that a texture can have. Graphics drivers fail in different ways if a size isn't
    /// possible.
    /// </summary>
    internal static (int Width, int Height) ClampSize(int width, int height)
    {
        width = Math.Clamp(width, 1, MAX_SIDE);
        height = Math.Clamp(height, 1, MAX_SIDE);
        return (width, (int)Math.Min(height, MAX_PIXELS / width));
    }

    internal override uint Upload() => GpuTarget.PrepareForReading(Filter, Wrap);

    internal override void OnReleased() => Release();
}
