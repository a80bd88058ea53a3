// A waterfall: blue strips with bright drops that run down.
shader "Kestrun/Scene/Fall"
queue 2020                      // after the round shadows of characters that fly above the water
pass
  cull off

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vPosition;
varying vec4 vColor;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPosition = aPosition;
    vColor = v.color;
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
// The edge of the rock over which the water falls, in the model's own space. The water comes from larger x.
const float EDGE_X = 13.2, EDGE_HEIGHT = 3.1;

void main()
{
    // Each strip has a different phase and speed. A drop falls faster and faster, so the time since the edge is the root of
    // the height. Before the edge, the water moves forwards at an even speed, and this time is negative.
    float strip = floor(vPosition.z * 5.0);
    float fallTime = sqrt(max(EDGE_HEIGHT - vPosition.y, 0.0)) - 0.4 * max(vPosition.x - EDGE_X, 0.0);
    float drop = fract(fallTime * 1.1 - _Time.x * (1.3 + 0.2 * sin(strip * 2.4)) + sin(strip * 7.1));
    vec3 color = mix(vColor.rgb, vec3(1.0), 0.55 * Ramp(0.75, 0.8, drop) * Ramp(1.0, 0.95, drop));
    oColor = vec4(Fog(color, vWorld), 1.0);
}
