// Draws lines and simple shapes in the colours of their vertices.
shader "Engine/Lines"
queue 3500
pass
  blend alpha
  write off
  cull off

shared
#include "engine"
varying vec4 vColor;

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = v.color;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vColor;
}
