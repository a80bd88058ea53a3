namespace Engine;

/// <summary>
/// What a camera sees whose picture is blurred afterwards, where a processor draws. While the camera stands still, each frame
/// draws only one strip of it anew: what moves behind the blur does so in steps that nobody sees, for a fraction of the work.
/// </summary>
internal sealed class StripPicture
{
    private const int STRIPS = 4;

    private RenderTexture? mPicture;
    private Matrix4x4 mSight;
    private int mStrip;

    private StripPicture() { }

    public RenderTexture Picture => mPicture!;

    public static StripPicture For(Camera camera) => camera.Strips ??= new();

    /// <summary>To begin with a whole picture again when it is blurred next time.</summary>
    public static void Forget(Camera camera)
    {
        if (camera.Strips is { mPicture: { } picture })
            RenderTexture.ReturnTemporary(picture);
        camera.Strips = null;
    }

    /// <summary>The part that is to be drawn now, in the picture's pixels; the others show what they did before.</summary>
    public Rect Advance(int width, int height, in Matrix4x4 sight)
    {
        bool isKnown = mPicture?.Size == (width, height);
        if (!isKnown)
        {
            if (mPicture is not null)
                RenderTexture.ReturnTemporary(mPicture);
            mPicture = RenderTexture.GetTemporary(width, height, 24, highRange: false, isSmooth: false);
        }
        if (!isKnown || mSight != sight)
        {
            mSight = sight;
            return new(0, 0, width, height);
        }
        mStrip = (mStrip + 1) % STRIPS;
        int left = mStrip * width / STRIPS, right = (mStrip + 1) * width / STRIPS;
        return new(left, 0, right - left, height);
    }

    /// <summary>A projection that shows only a strip of what another one does.</summary>
    public static Matrix4x4 Narrow(in Matrix4x4 projection, Rect strip, int width)
    {
        float share = strip.Width / width, middle = (strip.XMin + strip.XMax) / width - 1;
        return projection * new Matrix4x4(
            1 / share, 0, 0, 0,
            0, 1, 0, 0,
            0, 0, 1, 0,
            -middle / share, 0, 0, 1);
    }
}
