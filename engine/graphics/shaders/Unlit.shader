// Draws colours without light and shadows, but with fog.
shader "Engine/Unlit"
queue 2000
property texture _MainTex white
property color _Color FFFFFF
property float _Cull 2
pass
  cull _Cull

shared
#include "engine"
varying vec3 vWorld;
varying vec4 vColor;
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vColor = v.color * _Color;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord) * vColor;
    oColor = vec4(Fog(color.rgb, vWorld), 1.0);
}
