// Draws everything in one colour, without light.
shader "Kestrun/Common/Color"
property color _Color FFFFFF
property color _TintCol FFFFFF
pass

shared
#include "engine"
varying vec3 vWorld;

vertex
void main()
{
    vWorld = ReadVertex().position;
    gl_Position = ToClip(vWorld);
}

fragment
out vec4 oColor;
void main()
{
    vec4 color = _Color * _TintCol;
    oColor = vec4(Fog(color.rgb, vWorld), color.a);
}
