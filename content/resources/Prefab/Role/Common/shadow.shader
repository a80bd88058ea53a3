// The round shadow under a character. It has the colour of ground in the shade.
shader "Kestrun/Role/Shadow"
queue 2010                      // after the ground, before the characters that stand on it
property float _Strength 0.8
property float _Transparency 1   // below 1 while the character fades out
property float _Lift 1           // metres by which the shadow is moved towards the camera, so that uneven ground doesn't cover it
pass
  cull off
  write off
  blend multiply

shared
#include "engine"
varying vec3 vWorld;
varying vec2 vOffset;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vOffset = aPosition.xz;
    gl_Position = ToClip(v.position + ToCamera(v.position) * _Lift);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    // This is the part of the light that remains without the sun, whose colour is _Suns[1]. Limit the blue, because the
    // shadow would otherwise look bright on rock that is already in the shade.
    vec3 shade = min(_Ambient.rgb / max(_Ambient.rgb + _Suns[1].rgb, 0.001), 0.8);
    // Make the shadow weaker if the character also casts a real shadow. In this case, _Suns[0].w is 1.
    float dark = mix(_Strength, 0.55 * _Strength, _Suns[0].w) * _Transparency * (1.0 - Ramp(0.35, 1.0, length(vOffset))) * (1.0 - FogAmount(vWorld));
    oColor = vec4(mix(vec3(1.0), shade, dark), 1.0);
}
