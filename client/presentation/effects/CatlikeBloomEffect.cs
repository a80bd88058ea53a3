namespace Kestrun.Effect;

/// <summary>Glow in several sizes, one upon the other.</summary>
public sealed class CatlikeBloomEffect : PostEffect
{
    public int iterations = 2;
    public float downSampleScale = 0.5f;
    public float threshold;
    public float intensity = 1;
    public bool upSample;
    public bool boxSample;
}
