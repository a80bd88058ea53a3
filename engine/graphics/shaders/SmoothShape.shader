// Smooths an image with a transparent background, such as that of a character in a window. This includes the outlines:
// a pixel next to an object gets the object's colour and a part of its alpha.
shader "Engine/SmoothShape"
from "Engine/Blit"

fragment
out vec4 oColor;

// Returns a number that differs between two pixels if there is an edge between them: brightness plus alpha.
float Weight(vec4 color)
{
    return dot(color, vec4(0.3, 0.6, 0.1, 1.0));
}

void main()
{
    ivec2 last = ivec2(_MainTex_TexelSize.zw) - 1, at = min(ivec2(vCoord * _MainTex_TexelSize.zw), last);
    ivec2 side = (ivec2(gl_FragCoord.xy) & 1) * 2 - 1, other = clamp(at + side, ivec2(0), last);
    // Graphics cards compute pixels in blocks of 2 x 2. The derivatives return two neighbours from the same block, and
    // the other two must be read.
    vec4 own = texelFetch(_MainTex, at, 0);
    vec4 nearX = own - dFdx(own) * float(side.x), farX = texelFetch(_MainTex, ivec2(other.x, at.y), 0);
    vec4 nearY = own - dFdy(own) * float(side.y), farY = texelFetch(_MainTex, ivec2(at.x, other.y), 0);
    vec2 near = vec2(Weight(nearX), Weight(nearY)), far = vec2(Weight(farX), Weight(farY));

    // Mix the pixel with its neighbours along the edge, and less with those across it. This has the strongest effect if
    // the edge is almost horizontal or vertical.
    vec2 changes = abs(near - far);
    bool isLevel = changes.y > changes.x;
    float across = min(changes.x, changes.y), slope = 0.4 / (across + 0.03 * (near.x + far.x + near.y + far.y) + 0.008);
    vec4 smoothed = mix(own, (isLevel ? nearX + farX : nearY + farY) * 0.5, min(max(changes.x, changes.y) * slope, 1.0));
    smoothed = mix(smoothed, (isLevel ? nearY + farY : nearX + farX) * 0.5, across * slope);
    // Transparent pixels have no colour that could be mixed in, so divide by the alpha.
    oColor = smoothed.a > 0.0 ? vec4(smoothed.rgb / smoothed.a, smoothed.a) : own;
}
