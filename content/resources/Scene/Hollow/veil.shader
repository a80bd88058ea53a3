// What fills a round gate: light from elsewhere, in rings that run together in its middle.
shader "Kestrun/Scene/Veil"
from "Engine/Lit"
property color _Deep 2C4E8C
property color _Bright A6DCF4
pass

shared
varying vec2 vPlace;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPlace = aPosition.xy + vec2(0.0, aPosition.z);
#ifdef DITHER
    vSolid = Solid();
#endif
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
#ifdef DITHER
    if (IsFaded(vSolid)) discard;
#endif
    float away = length(vPlace), turn = atan(vPlace.y, vPlace.x);
    float ring = sin(away * 7.0 + _Time.x * 2.2 + sin(turn * 3.0 + _Time.x * 0.7) * 0.9);
    float light = 0.35 * Ramp(0.2, 0.5, ring) + 0.25 * Ramp(0.75, 0.85, ring) + 0.45 * Ramp(1.1, 1.75, away) + 0.3 * Ramp(0.6, 0.0, away);
    oColor = vec4(Fog(mix(_Deep.rgb, _Bright.rgb, min(light, 1.0)), vWorld), 1.0);
}
