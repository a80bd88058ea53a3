// Darkness around a circle, over everything that the camera draws. The circle closes with "_Radius" and opens again while
// "_Alpha" goes.
shader "Kestrun/Scene/Fx/CircleMask"
queue 4000
property color _Color 1B2030
property float _Radius 1        // 1 open, 0 closed
property float _Alpha 1         // 1 as closed as that, 0 open
property vector _Middle 0.5 0.42 0 0    // of the picture, where the hero stands
pass
  cull off
  test off
  write off
  blend alpha

shared
#include "engine"

vertex
void main()
{
    gl_Position = ToClip(ReadVertex().position);
}

fragment
out vec4 oColor;
void main()
{
    const float EDGE = 0.012;
    vec2 shape = vec2(_Screen.x * _Screen.w, 1.0);
    float farthest = length(shape * (0.5 + abs(_Middle.xy - 0.5)));
    float distance = length((gl_FragCoord.xy * _Screen.zw - _Middle.xy) * shape) / farthest;
    // The edge is as soft on a closed circle, where nothing of it may be left.
    float hole = max(_Radius, 1.0 - _Alpha) * (1.0 + 2.0 * EDGE) - EDGE;
    oColor = vec4(_Color.rgb, smoothstep(-EDGE, EDGE, distance - hole));
}
