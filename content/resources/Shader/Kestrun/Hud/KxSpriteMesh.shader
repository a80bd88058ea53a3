// Icons and bars above entities. They are visible even if an object is in front of them.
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
uniform float _SceneMaskMode;   // 1 while a scene change hides the image with a closing or opening circle, which nothing may cover
varying vec4 vColor;
varying vec2 vCoord;
varying vec4 vArea;           // the corners of the icon's area in the texture: left and lower edge, right and upper edge
varying float vFilledEnd;     // the texture coordinate where the filled part of a bar ends
varying float vOutlineWidth;  // the width of the outline in pixels; 0 for the icon itself

#ifndef VERTEX
// Returns the colour of the icon. The last pixel of a bar can be transparent in part, so that the bar shrinks smoothly.
vec4 IconColor()
{
    vec4 color = texture(_MainTex, vCoord) * vColor;
    color.a *= clamp((vFilledEnd - vCoord.x) / max(fwidth(vCoord.x), 0.000001) + 0.5, 0.0, 1.0);
    return color;
}
#endif

vertex
void main()
{
    vColor = vec4(aColor.rgb, aColor.a * (1.0 - _SceneMaskMode));
    vCoord = aCoord0;
    vArea = aTangent;
    vOutlineWidth = aCoord1.x;
    vFilledEnd = aCoord1.y;
    gl_Position = ToClip(ReadVertex().position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = IconColor();
}
