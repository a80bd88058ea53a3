using Engine;

namespace Kestrun.Effect;

/// <summary>Lets bright places glow.</summary>
public sealed class BloomEffect : PostEffect
{
    public int DownSampleNum = 5;
    public Color ColorThreshold = Color.Black;
    public Color BloomColor = Color.White;
    public float BloomFactor = 0.5f;
    public int SamplerScale = 1;
}
