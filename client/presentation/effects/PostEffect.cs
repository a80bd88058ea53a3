using Engine;

namespace Kestrun.Effect;

/// <summary>The base of what changes a camera's picture after it was drawn.</summary>
public class PostEffect : Behaviour
{
    public string ShaderPath = "";
}

/// <summary>Lets bright places glow.</summary>
public sealed class BloomEffect : PostEffect
{
    public int DownSampleNum = 5;
    public Color ColorThreshold = Color.Black;
    public Color BloomColor = Color.White;
    public float BloomFactor = 0.5f;
    public int SamplerScale = 1;
}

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

/// <summary>Blurs all of the picture.</summary>
public sealed class RapidBlurEffect : PostEffect
{
    public int DownSampleNum = 2;
    public float BlurSpreadSize = 3;
    public int BlurIterations = 3;
    public float Brightness = 1;
}
