// The pool: blue near by, and further off in the gold of the horizon.
shader "Kestrun/Scene/Pool"
queue 2000
property color _Color 5FA8DC
pass

shared
#include "engine"
varying vec3 vWorld;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    vec3 look = -ToCamera(vWorld);
    float flat_ = 1.0 + look.y;
    oColor = vec4(Fog(mix(_Color.rgb, AirColor(normalize(vec3(look.x, 0.0, look.z))), smoothstep(0.62, 0.86, flat_)), vWorld), 1.0);
}
