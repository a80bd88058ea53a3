// Small moving pictures. "_Blend" is 1 for smoke and leaves, which cover, and 2 for sparks and glow, which add light.
shader "Engine/Particle"
queue 3000
property texture _MainTex white
property color _Color FFFFFF
property float _Blend 1
property float _Lift 0                  // metres before uneven ground that would cut off what lies on it
keyword PLAIN
pass
  cull off
  write off
  blend _Blend

shared
#include "engine"
varying vec4 vColor;
varying vec3 vHaze;     // the air before what covers
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = v.color * _Color;
    // What flies right before the eye would cover half the picture.
    if (_CameraForward.w == 0.0) vColor.a *= clamp(distance(v.position, _CameraPosition.xyz) - 1.0, 0.0, 1.0);
    // Fog swallows light, but tints what covers.
    float fog = FogAmount(v.position);
    vHaze = _Blend == 2.0 ? vec3(0.0) : _FogColor.rgb * fog;
    if (_Blend == 2.0) vColor.a *= 1.0 - fog;
    else vColor.rgb *= 1.0 - fog;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = ToClip(v.position + ToCamera(v.position) * _Lift);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vColor;
#ifndef PLAIN
    oColor *= texture(_MainTex, vCoord);
#endif
    oColor.rgb += vHaze;
}
