namespace Kestrun.Effect;

/// <summary>The effects that can be applied to the whole image of the world.</summary>
public enum ScreenEffectType
{
    None = 0,
    RadialBlur = 1,
    GrayScale = 2,
    BCS = 3,
    BrightGrayRadialBlur = 4,
    BrokenGlass = 5,
    GaussianBlur = 6,
    HDR = 7,
    Bloom = 8,
    WaterWave = 9,
}
