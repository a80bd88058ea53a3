// Blurs the whole image. Pass 0 makes it smaller, pass 1 blurs it vertically, and pass 2 horizontally.
shader "Kestrun/PostEffect/RapidBlurEffect"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _DownSampleValue 1       // the distance between the pixels that are mixed, in pixels
property float _Brightness 1

shared
#ifndef VERTEX
out vec4 oColor;

vec4 Blurred(vec2 step)
{
    step *= _MainTex_TexelSize.xy * _DownSampleValue;
    vec4 sum = texture(_MainTex, vCoord) * 0.3125;
    sum += (texture(_MainTex, vCoord + step) + texture(_MainTex, vCoord - step)) * 0.234375;
    sum += (texture(_MainTex, vCoord + step * 2.0) + texture(_MainTex, vCoord - step * 2.0)) * 0.09375;
    return sum + (texture(_MainTex, vCoord + step * 3.0) + texture(_MainTex, vCoord - step * 3.0)) * 0.015625;
}
#endif

pass "smaller"
fragment
void main()
{
    vec2 diagonal = _MainTex_TexelSize.xy * _DownSampleValue, otherDiagonal = vec2(diagonal.x, -diagonal.y);
    oColor = (texture(_MainTex, vCoord + diagonal) + texture(_MainTex, vCoord - diagonal)
        + texture(_MainTex, vCoord + otherDiagonal) + texture(_MainTex, vCoord - otherDiagonal)) * 0.25;
}

pass "upwards"
fragment
void main()
{
    oColor = Blurred(vec2(0.0, 1.0)) * _Brightness;
}

pass "sidewards"
fragment
void main()
{
    oColor = Blurred(vec2(1.0, 0.0)) * _Brightness;
}
