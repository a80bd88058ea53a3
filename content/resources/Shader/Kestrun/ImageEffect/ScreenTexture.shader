// Copies an image to the whole target. The shaders that change the whole image inherit from this one.
shader "Kestrun/ImageEffect/ScreenTexture"
property texture _MainTex
pass
  cull off
  test off
  write off

shared
#include "engine"
varying vec2 vCoord;

// Returns the colour at a coordinate, blurred along the line to the centre of the image. With a length of 1, the blur
// covers up to a quarter of this line. With a higher strength, it reaches its full length closer to the centre.
vec4 RadialBlur(vec2 coord, float distance, float strength)
{
    const int SAMPLES = 8;
    vec2 fromCenter = coord - 0.5;
    vec2 step = fromCenter * (distance * 0.25 / float(SAMPLES) * clamp(length(fromCenter) * strength, 0.0, 1.0));
    vec4 sum = texture(_MainTex, coord);
    for (int i = 1; i < SAMPLES; i++)
        sum += texture(_MainTex, coord - step * float(i));
    return sum / float(SAMPLES);
}

// Returns the coordinate from which to read the image, so that a ring of water seems to bend it.
// waves: how many waves there are, how fast they move, and how far they bend the image
// ring: the ring's radius and width, as fractions of the image's height
vec2 RippleCoord(vec2 coord, vec2 start, vec3 waves, vec2 ring)
{
    vec2 aspect = vec2(_MainTex_TexelSize.z / _MainTex_TexelSize.w, 1.0), fromCenter = (coord - start) * aspect;
    float distance = max(length(fromCenter), 0.001);
    // The waves are highest in the middle of the ring, and flat at its edges.
    float height = max(1.0 - abs(distance - ring.x) * 2.0 / max(ring.y, 0.001), 0.0);
    float bend = sin(distance * waves.x - _Time.x * waves.y) * height * waves.z * 0.02;
    return clamp(coord + fromCenter / distance * bend / aspect, 0.0, 1.0);
}

vertex
void main()
{
    // The mesh always fills the target, wherever its object is.
    vCoord = aCoord0;
    gl_Position = vec4(aCoord0 * 2.0 - 1.0, 0.0, 1.0);
}

fragment
out vec4 oColor;
void main()
{
    oColor = texture(_MainTex, vCoord);
}
