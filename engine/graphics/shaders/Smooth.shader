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

float Light(vec3 color)
{
    return dot(color, vec3(0.3, 0.6, 0.1));
}

float Light(int x, int y)
{
    return Light(texelFetch(_MainTex, ivec2(x, y), 0).rgb);
}

void main()
{
    // The means of four pixels each. Plain ones are read much more quickly than mixed ones.
    ivec2 at = ivec2(vCoord * _MainTex_TexelSize.zw), low = max(at - 1, 0), high = min(at + 1, textureSize(_MainTex, 0) - 1);
    vec4 own = texelFetch(_MainTex, at, 0);
    float light = Light(own.rgb);
    float left = Light(low.x, at.y), right = Light(high.x, at.y), below = Light(at.x, low.y), above = Light(at.x, high.y);
    float a = 0.25 * (light + left + below + Light(low.x, low.y)), b = 0.25 * (light + right + below + Light(high.x, low.y));
    float c = 0.25 * (light + left + above + Light(low.x, high.y)), d = 0.25 * (light + right + above + Light(high.x, high.y));
    float least = min(light, min(min(a, b), min(c, d))), most = max(light, max(max(a, b), max(c, d)));

    // The flatter an edge lies, the longer its steps are.
    vec2 along = vec2(c + d - a - b, a + c - b - d);
    along /= min(abs(along.x), abs(along.y)) + 0.03 * (a + b + c + d) + 0.008;
    along = clamp(along, -4.0, 4.0) * 0.4;
    vec3 smoothed = (At(along) + At(-along)) * 0.5;
    oColor = vec4(most - least > max(0.03, most * 0.08) ? smoothed : own.rgb, own.a);
}
