// What glows, in the colours that it has in the camera's picture. It takes the place of shaders with the same tag.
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
