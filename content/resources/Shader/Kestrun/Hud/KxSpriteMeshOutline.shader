// Pictures above entities with a line around them.
shader "Kestrun/Hud/KxSpriteMeshOutline"
from "Shader/Kestrun/Hud/KxSpriteMesh.shader"

fragment
out vec4 oColor;

// How much of the picture is at a place; next to it in the texture lie others.
float Ink(vec2 coord)
{
    vec2 inside = step(vCorners.xy, coord) * step(coord, vCorners.zw);
    return texture(_MainTex, coord).a * inside.x * inside.y;
}

// The same within reach.
float InkAround()
{
    vec2 pixel = vec2(length(vec2(dFdx(vCoord.x), dFdy(vCoord.x))), length(vec2(dFdx(vCoord.y), dFdy(vCoord.y))));
    float ink = Ink(vCoord);
    int steps = vReach > 1.6 ? 16 : 8;
    for (int i = 0; i < steps && ink < 1.0; i++)
    {
        float angle = 6.2832 * float(i) / float(steps);
        vec2 way = vec2(cos(angle), sin(angle)) * pixel * vReach;
        ink = max(ink, Ink(vCoord + way));
        if (vReach > 1.6) ink = max(ink, Ink(vCoord + way * 0.5));
    }
    return ink;
}

void main()
{
    oColor = vReach > 0.0 ? vec4(vColor.rgb, vColor.a * InkAround()) : Picture();
}
