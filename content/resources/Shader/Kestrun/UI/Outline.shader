// Text with a line around each letter, readable over any ground. The component "ShaderOutline" tells the colour and width of
// the line, and where in the font's texture the letter lies.
shader "Kestrun/UI/Outline"
from "Engine/UI"

shared
varying vec4 vLine;         // its colour; w is its width in pixels
varying vec4 vLetter;       // two opposite corners in the texture

vertex
// Lines are made for windows of this height.
const float HEIGHT = 640.0;

void main()
{
    Vertex v = ReadVertex();
    vColor = v.color * _Color;
    vLetter = vec4(min(aTangent.xy, aTangent.zw), max(aTangent.xy, aTangent.zw));
    vLine = vec4(aNormal, aCoord1.x * max(1.0, _Screen.y / HEIGHT));
    // The line needs room beside the letter, whose picture has a pixel for each of the screen.
    vec2 side = sign(v.coord - (vLetter.xy + vLetter.zw) * 0.5) * ceil(vLine.w);
    vCoord = v.coord + side * _MainTex_TexelSize.xy;
    gl_Position = ToClip(v.position + vec3(side, 0.0));
}

fragment
out vec4 oColor;

// How much of the letter is at a place; next to it in the texture lie others.
float Ink(vec2 coord)
{
    vec2 inside = step(vLetter.xy, coord) * step(coord, vLetter.zw);
    return texture(_MainTex, coord).a * inside.x * inside.y;
}

void main()
{
    float ink = Ink(vCoord), line = ink;
    for (int i = 0; i < 12; i++)
    {
        float angle = 6.2832 * float(i) / 12.0;
        line = max(line, Ink(vCoord + vec2(cos(angle), sin(angle)) * vLine.w * _MainTex_TexelSize.xy));
    }
    float cover = ink + line * (1.0 - ink);
    oColor = vec4(mix(vLine.rgb, vColor.rgb, ink / max(cover, 0.001)), vColor.a * cover);
}
