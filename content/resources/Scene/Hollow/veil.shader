// What fills a round gate: a passage into its depth, with light from elsewhere at its end, and rings of it that run towards who looks.
shader "Kestrun/Scene/Veil"
from "Engine/Lit"
property color _Deep 24427E
property color _Bright A6DCF4
property color _End E6F4EC
property float _Wide 1.95           // half its width
property float _Long 18
pass

shared
varying vec2 vPlace;
varying vec3 vWay;                  // from the camera to here, as the gate stands

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPlace = aPosition.xy;
    mat3x4 place = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec3 way = v.position - _CameraPosition.xyz;
    vWay = place[0].xyz * way.x + place[1].xyz * way.y + place[2].xyz * way.z;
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
    // Where the view meets the passage's wall, or its end.
    vec2 way = vWay.xy / abs(vWay.z);
    float steep = max(dot(way, way), 0.0001), along = dot(vPlace, way);
    float deep = (sqrt(along * along + steep * max(_Wide * _Wide - dot(vPlace, vPlace), 0.0)) - along) / steep;
    vec2 end = vPlace + way * _Long;
    float far = min(deep / _Long, 1.0), ring = sin(6.0 * sqrt(deep) + _Time.x * 1.6 + 0.8 * sin(end.x * 0.5 + _Time.x * 0.5));
    vec3 color = mix(_Deep.rgb, _Bright.rgb, far * 0.75 + 0.3 * Ramp(0.3, 0.7, ring) * (1.0 - far) + 0.4 * Ramp(0.3, 0.0, deep));
    if (deep > _Long) color = mix(color, _End.rgb, Ramp(_Wide * 1.1, _Wide * 0.5, length(end)));
    oColor = vec4(Fog(color, vWorld), 1.0);
}
