// Signs on stones, which shine by themselves and breathe, each in its own time.
shader "Kestrun/Scene/Sign"
queue 2000
property float _Breath 0.12
pass

shared
#include "engine"
varying vec3 vColor;
varying vec3 vWorld;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vColor = v.color.rgb * (1.0 + _Breath * sin(_Time.x * 1.3 + dot(floor(v.position.xz), vec2(1.7, 2.3))));
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vec4(Fog(vColor, vWorld), 1.0);
}
