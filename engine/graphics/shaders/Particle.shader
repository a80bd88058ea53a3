// Draws particles. "_Blend" is 1 for particles that cover what is behind them, such as smoke and leaves, and 2 for
// particles that add light, such as sparks.
shader "Engine/Particle"
queue 3000
property texture _MainTex white
property color _Color FFFFFF
property float _Blend 1
property float _Lift 0                  // metres towards the camera, so that uneven ground doesn't hide flat particles
keyword PLAIN
pass
  cull off
  write off
  blend _Blend

shared
#include "engine"
varying vec4 vColor;
varying vec3 vHaze;     // the colour that the fog adds
varying vec2 vCoord;

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = v.color * _Color;
    // Fade out particles that are very close to the camera. They would cover half of the image.
    if (_CameraForward.w == 0.0) vColor.a *= clamp(distance(v.position, _CameraPosition.xyz) - 1.0, 0.0, 1.0);
    // Fog makes particles that add light darker, and gives other particles its colour.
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
