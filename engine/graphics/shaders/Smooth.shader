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
    // Plain pixels are read much more quickly than mixed ones.
    ivec2 at = ivec2(vCoord * _MainTex_TexelSize.zw), low = max(at - 1, 0), high = min(at + 1, textureSize(_MainTex, 0) - 1);
    vec4 own = texelFetch(_MainTex, at, 0);
    float light = Light(own.rgb);
    float left = Light(low.x, at.y), right = Light(high.x, at.y), below = Light(at.x, low.y), above = Light(at.x, high.y);
    float least = min(light, min(min(left, right), min(below, above)));
    float most = max(light, max(max(left, right), max(below, above)));

    // The flatter an edge lies, the longer its steps are.
    vec2 along = vec2(above - below, left - right);
    along /= min(abs(along.x), abs(along.y)) + 0.03 * (left + right + below + above) + 0.008;
    along = clamp(along, -4.0, 4.0) * 0.4;
    vec3 smoothed = (At(along) + At(-along)) * 0.5;
    oColor = vec4(most - least > max(0.06, most * 0.16) ? smoothed : own.rgb, own.a);
}
