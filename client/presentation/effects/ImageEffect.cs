using Engine;

namespace Kestrun.Effect;

/// <summary>
/// The base class of effects that read the finished image of a camera and draw a changed one. If the shader is missing,
/// the image stays unchanged.
/// </summary>
public abstract class ImageEffect : PostEffect
{
    protected override void OnImage(RenderTexture source, RenderTexture? destination)
    {
        if (CurShader == null)
            Graphics.Blit(source, destination);
        else
            DrawEffect(source, destination);
    }

    protected abstract void DrawEffect(RenderTexture source, RenderTexture? destination);

    /// <summary>Returns a temporary texture with the size of the source, halved several times.</summary>
    protected static RenderTexture GetTemporaryLike(RenderTexture source, int halvings) =>
        RenderTexture.GetTemporary(source.Width >> halvings, source.Height >> halvings);
}
