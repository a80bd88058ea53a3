namespace Engine;

/// <summary>The depth that a camera has drawn so far, for shaders to read while it draws on.</summary>
internal sealed class DepthTexture : Texture
{
    private GpuDepth? mCopy;
    private int mWidth = 1, mHeight = 1;
    private Freshness mFresh;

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
        source.Target.CopyDepthTo(mCopy);
        mFresh.Begin();
    }

    internal override uint Upload()
    {
        if (mCopy is null or { IsLost: true })
            return White.Upload();
        mFresh.EndBeforeReading();
        return mCopy.Texture;
    }
}
