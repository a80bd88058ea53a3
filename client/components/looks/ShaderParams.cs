using Engine;

namespace Kestrun.Com;

/// <summary>The shaders that a material can be given, by what they show.</summary>
public enum ShaderType
{
    Default = 0,
    Color = 1,
    Texture = 2,
    TextureForceTransparent = 3,
    Rim = 4,
    TransparentXray = 5,
    Xray = 6,
    UIPlayer = 7,
    KxPlayer = 8,
    KxPlayerUltimate = 9,
    KxCharacter = 10,
    KxCharacterTransparent = 11,
    KxCharacterCubemap = 12,
    KxCharacterCubemapXray = 13,
    Others = 14,
}

/// <summary>A shader with the values that it is given.</summary>
public struct ShaderParams
{
    public ShaderType shaderType;
    public Texture? texture0, texture1;
    public Color color0, color1, color2, color3;
    public float val0, val1, val2, val3, val4, val5;
}
