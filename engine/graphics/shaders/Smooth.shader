// Copies a picture over a target, which may be a little larger, and smoothes its edges: a pixel beside one is mixed with
// others along it.
shader "Engine/Smooth"
from "Engine/Blit"

fragment
out vec4 oColor;

float Light(vec3 color)
{
    return dot(color, vec3(0.3, 0.6, 0.1));
}

void main()
{
    // Plain pixels are read much more quickly than mixed ones. Of its four neighbours two are worked out together with it.
    ivec2 last = ivec2(_MainTex_TexelSize.zw) - 1, at = min(ivec2(vCoord * _MainTex_TexelSize.zw), last);
    ivec2 side = (ivec2(gl_FragCoord.xy) & 1) * 2 - 1, other = clamp(at + side, ivec2(0), last);
    vec4 own = texelFetch(_MainTex, at, 0);
    vec3 nearX = own.rgb - dFdx(own.rgb) * float(side.x), farX = texelFetch(_MainTex, ivec2(other.x, at.y), 0).rgb;
    vec3 nearY = own.rgb - dFdy(own.rgb) * float(side.y), farY = texelFetch(_MainTex, ivec2(at.x, other.y), 0).rgb;
    float light = Light(own.rgb);
    vec2 near = light - vec2(dFdx(light), dFdy(light)) * vec2(side), far = vec2(Light(farX), Light(farY));
    float least = min(light, min(min(near.x, far.x), min(near.y, far.y)));
    float most = max(light, max(max(near.x, far.x), max(near.y, far.y)));

    // The flatter an edge lies, the longer its steps are: mixed is what lies up to 1.6 pixels away to both sides, and so much
    // less across.
    vec2 changes = abs(near - far);
    bool isLevel = changes.y > changes.x;
    float across = min(changes.x, changes.y), slope = 0.4 / (across + 0.03 * (near.x + far.x + near.y + far.y) + 0.008);
    float reach = min(max(changes.x, changes.y) * slope, 1.6);
    ivec2 two = isLevel ? ivec2(2, 0) : ivec2(0, 2);
    vec3 next = (isLevel ? nearX + farX : nearY + farY) * 0.5;
    vec3 second = (texelFetch(_MainTex, min(at + two, last), 0).rgb + texelFetch(_MainTex, max(at - two, 0), 0).rgb) * 0.5;
    vec3 smoothed = mix(own.rgb, next, min(reach, 1.0)) + (second - next) * max(reach - 1.0, 0.0);
    smoothed = mix(smoothed, (isLevel ? nearY + farY : nearX + farX) * 0.5, across * slope);
    oColor = vec4(most - least > max(0.06, most * 0.16) ? smoothed : own.rgb, own.a);
}
