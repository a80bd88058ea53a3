// Pictures above entities, whatever stands before them.
shader "Kestrun/Hud/KxSpriteMesh"
queue 3100
property texture _MainTex white
pass
  cull off
  write off
  test off
  blend alpha

shared
#include "engine"
uniform float _SceneMaskMode;   // 1 while the picture closes in a circle or opens: none of them lies over that
varying vec4 vColor;
varying vec2 vCoord;
varying vec4 vCorners;  // of this one in the texture
varying float vEnd;     // how far to the right of the texture it is filled
varying float vReach;   // pixels for which an outline goes on around it; 0 for the picture itself

#ifndef VERTEX
// A bar ends with part of a pixel, so that it shrinks smoothly.
vec4 Picture()
{
    vec4 color = texture(_MainTex, vCoord) * vColor;
    color.a *= clamp((vEnd - vCoord.x) / max(fwidth(vCoord.x), 0.000001) + 0.5, 0.0, 1.0);
    return color;
}
#endif

vertex
void main()
{
    vColor = vec4(aColor.rgb, aColor.a * (1.0 - _SceneMaskMode));
    vCoord = aCoord0;
    vCorners = aTangent;
    vReach = aCoord1.x;
    vEnd = aCoord1.y;
    gl_Position = ToClip(ReadVertex().position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = Picture();
}
