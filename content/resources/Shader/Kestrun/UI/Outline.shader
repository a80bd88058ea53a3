// Text with an outline around each letter, so that it is readable on every background. The component "ShaderOutline"
// writes the outline's colour and width and the letter's area in the font's texture into the vertices.
shader "Kestrun/UI/Outline"
from "Engine/UI"

shared
varying vec4 vOutline;  // the outline's colour; w is its width in pixels
varying vec4 vArea;     // the letter's area in the texture: lower corner, upper corner

vertex
// The width of outlines is given for windows of this height, in pixels.
const float HEIGHT = 640.0;

void main()
{
    Vertex v = ReadVertex();
    vColor = v.color * _Color;
    vArea = vec4(min(aTangent.xy, aTangent.zw), max(aTangent.xy, aTangent.zw));
    vOutline = vec4(aNormal, aCoord1.x * max(1.0, _Screen.y / HEIGHT));
    // Make the letter's rectangle larger, so that the outline fits into it. One pixel of the font's texture is one
    // pixel on the screen.
    vec2 side = sign(v.coord - (vArea.xy + vArea.zw) * 0.5) * ceil(vOutline.w);
    vCoord = v.coord + side * _MainTex_TexelSize.xy;
    gl_Position = ToClip(v.position + vec3(side, 0.0));
}

fragment
out vec4 oColor;

// Returns the letter's alpha at a texture coordinate. It is 0 outside the letter's area, because the texture contains
// other letters there.
float AlphaAt(vec2 coord)
{
    vec2 inside = step(vArea.xy, coord) * step(coord, vArea.zw);
    return texture(_MainTex, coord).a * inside.x * inside.y;
}

void main()
{
    float alpha = AlphaAt(vCoord), outline = alpha;
    for (int i = 0; i < 12; i++)
    {
        float angle = 6.2832 * float(i) / 12.0;
        outline = max(outline, AlphaAt(vCoord + vec2(cos(angle), sin(angle)) * vOutline.w * _MainTex_TexelSize.xy));
    }
    float total = alpha + outline * (1.0 - alpha);
    oColor = vec4(mix(vOutline.rgb, vColor.rgb, alpha / max(total, 0.001)), vColor.a * total);
}
