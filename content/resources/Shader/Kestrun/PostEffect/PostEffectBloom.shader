// Glow for a camera's picture: 0 takes what is bright, 1 makes it smaller, 2 larger again, over what was there.
shader "Kestrun/PostEffect/PostEffectBloom"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _BloomThreshold 0.2
keyword BOXSAMPLE                       // softer, with more looks

shared
#ifndef VERTEX
out vec4 oColor;

vec4 Near(float distance)
{
#ifdef BOXSAMPLE
    vec2 beside = _MainTex_TexelSize.xy * distance, across = vec2(beside.x, -beside.y);
    return (texture(_MainTex, vCoord + beside) + texture(_MainTex, vCoord - beside)
        + texture(_MainTex, vCoord + across) + texture(_MainTex, vCoord - across)) * 0.25;
#else
    return texture(_MainTex, vCoord);
#endif
}

vec4 Above(vec4 color, float threshold)
{
    float brightest = max(color.r, max(color.g, color.b));
    return color * (max(brightest - threshold, 0.0) / max(brightest, 0.001));
}
#endif

pass "find"
fragment
void main()
{
    oColor = Above(Near(1.0), _BloomThreshold);
}

pass "smaller"
fragment
void main()
{
    oColor = Near(1.0);
}

pass "larger"
  blend add
fragment
void main()
{
    oColor = vec4(Near(0.5).rgb, 1.0);
}
