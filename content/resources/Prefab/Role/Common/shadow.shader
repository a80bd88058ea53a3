// The spot under somebody's feet: as dark and as cool as ground that the sun doesn't reach.
shader "Kestrun/Role/Shadow"
queue 2010                      // over the ground, under those who stand on it
property float _Strength 0.8
property float _Transparency 1   // less where he fades himself
property float _Lift 1           // so far before uneven ground that would cover it
pass
  cull off
  write off
  blend multiply

shared
#include "engine"
varying vec3 vWorld;
varying vec2 vPlace;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPlace = aPosition.xz;
    gl_Position = ToClip(v.position + ToCamera(v.position) * _Lift);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    // With all of the blue it would glow on rock that lies in the shade already.
    vec3 shade = min(_Ambient.rgb / max(_Ambient.rgb + _Suns[1].rgb, 0.001), 0.8);
    // Where the sun throws a shadow too, it says enough.
    float dark = mix(_Strength, 0.55 * _Strength, _Suns[0].w) * _Transparency * (1.0 - Ramp(0.35, 1.0, length(vPlace))) * (1.0 - FogAmount(vWorld));
    oColor = vec4(mix(vec3(1.0), shade, dark), 1.0);
}
