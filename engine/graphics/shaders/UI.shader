// Draws elements of the user interface: their image times their colour.
shader "Engine/UI"
queue 3000
property texture _MainTex white
property color _Color FFFFFF
keyword PLAIN
pass
  cull off
  write off
  blend alpha

shared
#include "engine"
varying vec4 vColor;
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = v.color * _Color;
    vCoord = v.coord;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vColor;
#ifndef PLAIN
    oColor *= texture(_MainTex, vCoord);
#endif
}
