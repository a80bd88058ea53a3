// A picture over all of the target, as it is. Changes of the whole picture begin with it.
shader "Kestrun/ImageEffect/ScreenTexture"
property texture _MainTex
pass
  cull off
  test off
  write off

shared
#include "engine"
varying vec2 vCoord;

// The picture streams towards its middle: so far, and the sooner the stronger.
vec4 Streaming(vec2 place, float distance, float strength)
{
    const int LOOKS = 8;
    vec2 away = place - 0.5;
    vec2 step = away * (distance * 0.25 / float(LOOKS) * clamp(length(away) * strength, 0.0, 1.0));
    vec4 sum = texture(_MainTex, place);
    for (int i = 1; i < LOOKS; i++)
        sum += texture(_MainTex, place - step * float(i));
    return sum / float(LOOKS);
}

// Where to look for what a ring of water shows in a place.
// waves: how close they lie, how fast they run, how far they bend the picture
// ring: its radius and width, in heights of the picture
vec2 Rippled(vec2 place, vec2 start, vec3 waves, vec2 ring)
{
    vec2 square = vec2(_MainTex_TexelSize.z / _MainTex_TexelSize.w, 1.0), away = (place - start) * square;
    float distance = max(length(away), 0.001);
    // High in the ring's middle, gone at its edges.
    float height = max(1.0 - abs(distance - ring.x) * 2.0 / max(ring.y, 0.001), 0.0);
    float bend = sin(distance * waves.x - _Time.x * waves.y) * height * waves.z * 0.02;
    return clamp(place + away / distance * bend / square, 0.0, 1.0);
}

vertex
void main()
{
    // Wherever the sheet stands, its corners are the target's.
    vCoord = aCoord0;
    gl_Position = vec4(aCoord0 * 2.0 - 1.0, 0.0, 1.0);
}

fragment
out vec4 oColor;
void main()
{
    oColor = texture(_MainTex, vCoord);
}
