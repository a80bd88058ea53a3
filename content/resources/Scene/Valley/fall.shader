// Falling water: ribbons of light and blue, down which brighter drops run.
shader "Kestrun/Scene/Fall"
queue 2020                      // over the spots at the feet of those who fly above it
pass
  cull off

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vPlace;
varying vec4 vColor;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPlace = aPosition;
    vColor = v.color;
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    // Each ribbon has its own time and speed.
    // Above its edge the water flows more than it falls.
    float ribbon = floor(vPlace.z * 5.0), way = sqrt(max(3.1 - vPlace.y, 0.0)) - 0.4 * max(vPlace.x - 13.2, 0.0);
    float drop = fract(way * 1.1 - _Time.x * (1.3 + 0.2 * sin(ribbon * 2.4)) + sin(ribbon * 7.1));
    vec3 color = mix(vColor.rgb, vec3(1.0), 0.55 * Ramp(0.75, 0.8, drop) * Ramp(1.0, 0.95, drop));
    oColor = vec4(Fog(color, vWorld), 1.0);
}
