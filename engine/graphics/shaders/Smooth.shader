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

void main()
{
    // Plain pixels are read much more quickly than mixed ones. Of its four neighbours two are worked out together with it.
    ivec2 at = ivec2(vCoord * _MainTex_TexelSize.zw), side = (ivec2(gl_FragCoord.xy) & 1) * 2 - 1;
    ivec2 other = clamp(at + side, ivec2(0), textureSize(_MainTex, 0) - 1);
    vec4 own = texelFetch(_MainTex, at, 0);
    float light = Light(own.rgb);
    vec2 near = light - vec2(side) * vec2(dFdx(light), dFdy(light));
    vec2 far = vec2(Light(texelFetch(_MainTex, ivec2(other.x, at.y), 0).rgb), Light(texelFetch(_MainTex, ivec2(at.x, other.y), 0).rgb));
    float left = side.x < 0 ? far.x : near.x, right = side.x < 0 ? near.x : far.x;
    float below = side.y < 0 ? far.y : near.y, above = side.y < 0 ? near.y : far.y;
    float least = min(light, min(min(left, right), min(below, above)));
    float most = max(light, max(max(left, right), max(below, above)));

    // The flatter an edge lies, the longer its steps are.
    vec2 along = vec2(above - below, left - right);
    along /= min(abs(along.x), abs(along.y)) + 0.03 * (left + right + below + above) + 0.008;
    along = clamp(along, -4.0, 4.0) * 0.4;
    vec3 smoothed = (At(along) + At(-along)) * 0.5;
    oColor = vec4(most - least > max(0.06, most * 0.16) ? smoothed : own.rgb, own.a);
}
