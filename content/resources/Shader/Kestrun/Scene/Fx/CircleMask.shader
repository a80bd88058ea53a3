// Covers everything outside a circle, for scene changes. The circle closes while "_Radius" decreases to 0. It opens
// again while "_Alpha" decreases to 0.
shader "Kestrun/Scene/Fx/CircleMask"
queue 4000
property color _Color 1B2030
property float _Radius 1        // 1 open, 0 closed
property float _Alpha 1         // 1 as the radius says, 0 fully open
property vector _Middle 0.5 0.42 0 0    // the centre of the circle, as a fraction of the image: the hero's usual position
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
    // The soft edge lies around the radius. Scale the radius so that a closed circle leaves no part of the edge
    // visible.
    float hole = max(_Radius, 1.0 - _Alpha) * (1.0 + 2.0 * EDGE) - EDGE;
    oColor = vec4(_Color.rgb, smoothstep(-EDGE, EDGE, distance - hole));
}
