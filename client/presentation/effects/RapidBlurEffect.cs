namespace Kestrun.Effect;

/// <summary>Blurs all of the picture.</summary>
public sealed class RapidBlurEffect : PostEffect
{
    public int DownSampleNum = 2;
    public float BlurSpreadSize = 3;
    public int BlurIterations = 3;
    public float Brightness = 1;
}
