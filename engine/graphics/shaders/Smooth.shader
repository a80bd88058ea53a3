// Copies a picture over a target of its size and smoothes its edges: a pixel beside one is mixed with others along it.
shader "Engine/Smooth"
from "Engine/Blit"

fragment
out vec4 oColor;

vec3 At(vec2 pixels)
{
    return texture(_MainTex, vCoord + pixels * _MainTex_TexelSize.xy).rgb;
}

float Light(vec3 color)
{
    return dot(color, vec3(0.3, 0.6, 0.1));
}

void main()
{
    vec4 own = texture(_MainTex, vCoord);
    // Between four pixels the texture unit takes the mean of them.
    float a = Light(At(vec2(-0.5, -0.5))), b = Light(At(vec2(0.5, -0.5)));
    float c = Light(At(vec2(-0.5, 0.5))), d = Light(At(vec2(0.5, 0.5))), light = Light(own.rgb);
    float least = min(light, min(min(a, b), min(c, d))), most = max(light, max(max(a, b), max(c, d)));

    // The flatter an edge lies, the longer its steps are.
    vec2 along = vec2(c + d - a - b, a + c - b - d);
    along /= min(abs(along.x), abs(along.y)) + 0.03 * (a + b + c + d) + 0.008;
    along = clamp(along, -4.0, 4.0) * 0.4;
    vec3 smoothed = (At(along) + At(-along)) * 0.5;
    oColor = vec4(most - least > max(0.03, most * 0.08) ? smoothed : own.rgb, own.a);
}
