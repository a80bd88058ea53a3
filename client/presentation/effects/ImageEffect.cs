using Engine;

namespace Kestrun.Effect;

/// <summary>One that takes the finished picture and hands on another. Without its shader it leaves the picture as it is.</summary>
public abstract class ImageEffect : PostEffect
{
    protected override void OnImage(RenderTexture source, RenderTexture? destination)
    {
        if (CurShader == null)
            Graphics.Blit(source, destination);
        else
            Draw(source, destination);
    }

    protected abstract void Draw(RenderTexture source, RenderTexture? destination);

    /// <summary>A smaller picture for a moment; each step halves its sides.</summary>
    protected static RenderTexture Smaller(RenderTexture source, int steps) =>
        RenderTexture.GetTemporary(source.Width >> steps, source.Height >> steps);
}
