// Makes bright parts of a camera's image glow. Pass 0 finds them, pass 1 makes this image smaller, and pass 2 makes it
// larger again and adds it to the target.
shader "Kestrun/PostEffect/PostEffectBloom"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _BloomThreshold 0.2
keyword BOXSAMPLE                       // reads four pixels instead of one, for a softer glow

shared
#ifndef VERTEX
out vec4 oColor;

vec4 ReadAround(float distance)
{
#ifdef BOXSAMPLE
    vec2 diagonal = _MainTex_TexelSize.xy * distance, otherDiagonal = vec2(diagonal.x, -diagonal.y);
    return (texture(_MainTex, vCoord + diagonal) + texture(_MainTex, vCoord - diagonal)
        + texture(_MainTex, vCoord + otherDiagonal) + texture(_MainTex, vCoord - otherDiagonal)) * 0.25;
#else
    return texture(_MainTex, vCoord);
#endif
}

vec4 KeepBright(vec4 color, float threshold)
{
    float brightest = max(color.r, max(color.g, color.b));
    return color * (max(brightest - threshold, 0.0) / max(brightest, 0.001));
}
#endif

pass "find"
fragment
void main()
{
    oColor = KeepBright(ReadAround(1.0), _BloomThreshold);
}

pass "smaller"
fragment
void main()
{
    oColor = ReadAround(1.0);
}

pass "larger"
  blend add
fragment
void main()
{
    oColor = vec4(ReadAround(0.5).rgb, 1.0);
}
