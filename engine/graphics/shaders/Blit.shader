// Copies an image over the whole target.
shader "Engine/Blit"
property texture _MainTex
pass
  test off
  write off

shared
#include "engine"
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vCoord = v.coord;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = texture(_MainTex, vCoord);
}
