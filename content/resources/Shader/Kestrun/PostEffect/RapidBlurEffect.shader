// Blurs the whole picture: 0 makes it smaller, 1 blurs it upwards, 2 sidewards.
shader "Kestrun/PostEffect/RapidBlurEffect"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _DownSampleValue 1       // so many pixels lie between those that are mixed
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
    vec2 beside = _MainTex_TexelSize.xy * _DownSampleValue, across = vec2(beside.x, -beside.y);
    oColor = (texture(_MainTex, vCoord + beside) + texture(_MainTex, vCoord - beside)
        + texture(_MainTex, vCoord + across) + texture(_MainTex, vCoord - across)) * 0.25;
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
