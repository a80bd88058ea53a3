// Draws transparent objects, such as glass, water and veils, in the same light as solid ones. The keyword RIM draws a
// line of light along the outline.
shader "Engine/Transparent"
queue 3000
property texture _MainTex white
property color _Color FFFFFF
property color _RimColor 8A8F95
property float _RimWidth 0.5
property float _Cull 2
keyword RIM
pass
  cull _Cull
  blend alpha
  write off

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vNormal;
varying vec4 vColor;
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vNormal = v.normal;
    vColor = v.color * _Color;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    vec4 base = texture(_MainTex, vCoord) * vColor;
    vec3 normal = normalize(gl_FrontFacing ? vNormal : -vNormal);
    vec3 color = LitColor(base.rgb, vWorld, normal);
    float alpha = base.a;
#ifdef RIM
    vec3 rim = RimLight(vWorld, normal, _RimColor.rgb, _RimWidth);
    color += rim;
    // The line of light also hides what is behind it.
    alpha = min(alpha + max(rim.r, max(rim.g, rim.b)), 1.0);
#endif
    oColor = vec4(Fog(Soften(color), vWorld), alpha);
}
