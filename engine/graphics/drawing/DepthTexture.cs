namespace Engine;

/// <summary>
/// A copy of the depth that a camera has drawn so far. Shaders can read it while the camera continues to draw.
/// </summary>
internal sealed class DepthTexture : Texture
{
    private GpuDepth? mCopy;
    private int mWidth = 1, mHeight = 1;
    private ReadTracker mReadTracker;

    public override int Width => mWidth;
    public override int Height => mHeight;

    public void CopyFrom(RenderTexture source)
    {
        if (mCopy is null or { IsLost: true } || mWidth != source.Width || mHeight != source.Height)
        {
            mCopy?.Free();
            mCopy = new GpuDepth(source.Width, source.Height);
            (mWidth, mHeight) = (source.Width, source.Height);
        }
        source.GpuTarget.CopyDepthTo(mCopy);
        // Before a shader reads the copy, the driver for software rendering must have finished it.
        mReadTracker.MarkDrawn();
    }

    internal override uint Upload()
    {
        if (mCopy is null or { IsLost: true })
            return White.Upload();
        mReadTracker.PrepareForReading();
        return mCopy.Texture;
    }
}
