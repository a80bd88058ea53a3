// Small moving pictures. "_Blend" is 1 for smoke and leaves, which cover, and 2 for sparks and glow, which add light.
shader "Engine/Particle"
queue 3000
property texture _MainTex white
property color _Color FFFFFF
property float _Blend 1
pass
  cull off
  write off
  blend _Blend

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
    // What flies right before the eye would cover half the picture.
    if (_CameraForward.w == 0.0) color.a *= clamp(distance(vWorld, _CameraPosition.xyz) - 1.0, 0.0, 1.0);
    // Fog swallows light, but tints what covers.
    float fog = FogAmount(vWorld);
    if (_Blend == 2.0) color.a *= 1.0 - fog;
    else color.rgb = mix(color.rgb, _FogColor.rgb, fog);
    oColor = color;
}
