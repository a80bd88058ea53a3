namespace Engine;

/// <summary>A picture that cameras and blits draw into.</summary>
public sealed class RenderTexture : Texture
{
    public RenderTexture(int width, int height, int depthBits = 24, bool highRange = false) => throw new NotImplementedException();

    public int DepthBits => throw new NotImplementedException();
    public void Release() => throw new NotImplementedException();
    /// <summary>Waits for the GPU: for captures and tests, not for every frame.</summary>
    public Color32[] ReadPixels() => throw new NotImplementedException();

    public static RenderTexture GetTemporary(int width, int height, int depthBits = 0, bool highRange = false) => throw new NotImplementedException();
    public static void ReturnTemporary(RenderTexture texture) => throw new NotImplementedException();
}
