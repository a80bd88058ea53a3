// Mist that drifts along the ground in long streaks. It parts before whoever comes near.
shader "Kestrun/Scene/Mist"
queue 3000
pass
  cull off
  write off
  blend alpha

shared
#include "engine"
varying vec3 vWorld;
varying vec4 vColor;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vColor = v.color;
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    vec2 place = vWorld.xz + vec2(vWorld.y * 7.0, _Time.x * 0.25);
    float swell = sin(place.x * 0.5 + 1.4 * sin(place.y * 0.67 + _Time.x * 0.1)) + sin(place.y * 1.3 + 1.3 * sin(place.x * 0.61));
    oColor = vec4(vColor.rgb, vColor.a * Ramp(-0.9, 0.9, swell) * Ramp(5.0, 13.0, distance(vWorld, _CameraPosition.xyz)));
}
