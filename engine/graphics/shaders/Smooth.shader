// Copies a picture over a target, which may be a little larger, and smoothes its edges: a pixel beside one is mixed with
// others along it.
shader "Engine/Smooth"
from "Engine/Blit"

fragment
out vec4 oColor;

vec3 At(vec2 pixels)
{
    return textureLod(_MainTex, vCoord + pixels * _MainTex_TexelSize.xy, 0.0).rgb;
}

// How light pixels are that lie so far from here. Green alone tells it well enough.
float Light(ivec2 at)
{
    return texelFetch(_MainTex, at, 0).g;
}

void main()
{
    ivec2 at = ivec2(vCoord * _MainTex_TexelSize.zw);
    vec4 own = texelFetch(_MainTex, at, 0);
    // The pixel's neighbours, and the means of four pixels each around two of its corners.
#ifdef GL_ARB_gpu_shader5
    vec4 lower = textureGather(_MainTex, vec2(at) * _MainTex_TexelSize.xy, 1);
    vec4 upper = textureGather(_MainTex, vec2(at + 1) * _MainTex_TexelSize.xy, 1);
    float left = lower.x, below = lower.z, above = upper.x, right = upper.z;
    float a = dot(lower, vec4(0.25)), d = dot(upper, vec4(0.25));
#else
    ivec2 low = max(at - 1, 0), high = min(at + 1, textureSize(_MainTex, 0) - 1);
    float left = Light(ivec2(low.x, at.y)), right = Light(ivec2(high.x, at.y));
    float below = Light(ivec2(at.x, low.y)), above = Light(ivec2(at.x, high.y));
    float a = 0.25 * (own.g + left + below + Light(low)), d = 0.25 * (own.g + right + above + Light(high));
#endif
    float b = 0.5 * (right + below), c = 0.5 * (left + above);
    float least = min(own.g, min(min(a, b), min(c, d))), most = max(own.g, max(max(a, b), max(c, d)));

    // The flatter an edge lies, the longer its steps are.
    vec2 along = vec2(c + d - a - b, a + c - b - d);
    along /= min(abs(along.x), abs(along.y)) + 0.03 * (a + b + c + d) + 0.008;
    along = clamp(along, -4.0, 4.0) * 0.4;
    vec3 smoothed = (At(along) + At(-along)) * 0.5;
    oColor = vec4(most - least > max(0.03, most * 0.08) ? smoothed : own.rgb, own.a);
}
