// Text on surfaces in the world. Each pixel shows the average of 16 points of the texture, so that small letters stay
// readable from a distance.
shader "Kestrun/Tryout/Print"
queue 3000
property texture _MainTex white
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
    vColor = v.color;
    vCoord = v.coord;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    const int SIDE = 4;
    vec2 across = dFdx(vCoord) / float(SIDE), up = dFdy(vCoord) / float(SIDE);
    vec2 first = vCoord - (across + up) * (float(SIDE - 1) / 2.0);
    vec4 sum = vec4(0.0);
    for (int i = 0; i < SIDE * SIDE; i++)
        sum += texture(_MainTex, first + across * float(i % SIDE) + up * float(i / SIDE));
    oColor = sum / float(SIDE * SIDE) * vColor;
}
