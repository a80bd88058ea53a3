// Light that hangs in the air: around signs, and in beams. It adds to what is behind, and fades before whoever comes near.
shader "Kestrun/Scene/Shine"
queue 3000
property float _Nearest 3
property float _Whole 9
pass
  cull off
  write off
  blend add

shared
#include "engine"
varying vec4 vColor;

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = v.color;
    vColor.a *= clamp((distance(v.position, _CameraPosition.xyz) - _Nearest) / (_Whole - _Nearest), 0.0, 1.0);
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vColor;
}
