// Draws the glowing objects alone, in the colours that they have in the camera's image. This shader replaces those with
// the same tag.
shader "Kestrun/Scene/Fx/BloomObject"
tag Bloom true
pass
  cull off

shared
#include "engine"

vertex
void main()
{
    gl_Position = ToClip(ReadVertex().position);
}

fragment
uniform sampler2D _CameraTex;
out vec4 oColor;
void main()
{
    oColor = texture(_CameraTex, gl_FragCoord.xy * _Screen.zw);
}
