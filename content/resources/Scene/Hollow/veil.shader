// The inside of the gate to the hollow. It is a flat surface that looks like a vaulted tunnel, with the light of the
// cavern at its end. Rings of light move through the tunnel.
shader "Kestrun/Scene/Veil"
from "Engine/Lit"
property color _Wall 2E4270
property color _Floor 56688F
property color _Light A6DCF4
property vector _Size 1.95 -1.42 16 0     // half the tunnel's width, the height of its floor, and its length
pass

shared
varying vec2 vPosition;
varying vec3 vView;         // from the camera to this point, in the gate's own space

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPosition = aPosition.xy;
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec3 view = v.position - _CameraPosition.xyz;
    vView = matrix[0].xyz * view.x + matrix[1].xyz * view.y + matrix[2].xyz * view.z;
#ifdef DITHER
    vOpacity = ObjectOpacity();
#endif
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    // Compute at which depth the line of sight meets the vault, and at which the floor. The nearer one is visible. The vault
    // is round: the line meets it where the length of "vPosition + slope * depth" is the radius _Size.x. This is a quadratic
    // equation for the depth.
    vec2 slope = vView.xy / abs(vView.z);
    float slopeSquared = max(dot(slope, slope), 0.0001), along = dot(vPosition, slope);
    float depth = (sqrt(along * along + slopeSquared * max(_Size.x * _Size.x - dot(vPosition, vPosition), 0.0)) - along) / slopeSquared;
    float floorDepth = slope.y < -0.001 ? max((_Size.y - vPosition.y) / slope.y, 0.0) : depth;
    vec3 color = floorDepth < depth ? _Floor.rgb : _Wall.rgb;
    depth = min(depth, floorDepth);
    // Draw the tunnel's stones as rings with slightly different brightness and dark gaps.
    float stone = fract(depth * 0.8);
    color *= 0.92 + 0.16 * fract(floor(depth * 0.8) * 0.37) - 0.3 * Ramp(0.08, 0.03, stone);
    float far = min(depth / _Size.z, 1.0), ring = Ramp(0.9, 1.0, sin(depth * 0.9 + _Time.x * 1.5));
    oColor = vec4(Fog(mix(color, _Light.rgb, min(far * 1.1 + 0.35 * ring, 1.0)), vWorld), 1.0);
#ifdef DITHER
    oColor.a = FadeAlpha(vOpacity);
#endif
}
