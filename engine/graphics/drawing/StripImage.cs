namespace Engine;

/// <summary>
/// An image that a camera draws with software rendering while image hooks (<see cref="Behaviour.OnImage"/>) blur it. If
/// the camera doesn't move, each frame updates only one strip of the image. Objects behind the blur then move in steps,
/// which players don't notice, and drawing takes a fraction of the time.
/// </summary>
internal sealed class StripImage
{
    private const int STRIP_COUNT = 4;

    private RenderTexture? mTexture;
    private Matrix4x4 mViewProjection;
    private int mStripNumber;

    private StripImage() { }

    public RenderTexture Texture => mTexture!;

    public static StripImage GetOrCreate(Camera camera) => camera.StripImage ??= new();

    /// <summary>Releases a camera's image. The next blurred frame draws a whole image first.</summary>
    public static void Release(Camera camera)
    {
        if (camera.StripImage is { mTexture: { } texture })
            RenderTexture.ReturnTemporary(texture);
        camera.StripImage = null;
    }

    /// <summary>Returns the part of the image to draw now, in pixels. The other parts keep their content.</summary>
    public Rect GetNextStrip(int width, int height, in Matrix4x4 viewProjection)
    {
        bool hasSameSize = mTexture?.Size == (width, height);
        if (!hasSameSize)
        {
            if (mTexture is not null)
                RenderTexture.ReturnTemporary(mTexture);
            mTexture = RenderTexture.GetTemporary(width, height, depthBits: 24, highRange: false, isSmooth: false);
        }
        bool hasSameView = mViewProjection == viewProjection;
        if (!hasSameSize || !hasSameView)
        {
            mViewProjection = viewProjection;
            return new(0, 0, width, height);
        }

        // The camera hasn't moved, so only moving objects make the old image wrong. Behind the blur, players don't notice if
        // their image is a few frames old. So save time and draw only the next strip.
        mStripNumber = (mStripNumber + 1) % STRIP_COUNT;
        int left = mStripNumber * width / STRIP_COUNT, right = (mStripNumber + 1) * width / STRIP_COUNT;
        return new(left, 0, right - left, height);
    }

    /// <summary>Returns a projection that shows only a strip of another projection.</summary>
    /// <param name="width">The width of the whole image in pixels.</param>
    public static Matrix4x4 NarrowProjection(in Matrix4x4 projection, Rect strip, int width)
    {
        // The middle of the strip is a value from -1 to 1 across the whole image.
        float widthShare = strip.Width / width, middle = (strip.XMin + strip.XMax) / width - 1;
        return projection * new Matrix4x4(
            1 / widthShare, 0, 0, 0,
            0, 1, 0, 0,
            0, 0, 1, 0,
            -middle / widthShare, 0, 0, 1);
    }
}
