// Icons above entities with an outline around them.
shader "Kestrun/Hud/KxSpriteMeshOutline"
from "Shader/Kestrun/Hud/KxSpriteMesh.shader"

fragment
out vec4 oColor;

// Returns the icon's alpha at a texture coordinate. It is 0 outside the icon's area, because the texture contains other
// icons there.
float AlphaAt(vec2 coord)
{
    vec2 inside = step(vArea.xy, coord) * step(coord, vArea.zw);
    return texture(_MainTex, coord).a * inside.x * inside.y;
}

// Returns the highest alpha within the width of the outline.
float OutlineAlpha()
{
    vec2 pixel = vec2(length(vec2(dFdx(vCoord.x), dFdy(vCoord.x))), length(vec2(dFdx(vCoord.y), dFdy(vCoord.y))));
    float alpha = AlphaAt(vCoord);
    int steps = vOutlineWidth > 1.6 ? 16 : 8;
    for (int i = 0; i < steps && alpha < 1.0; i++)
    {
        float angle = 6.2832 * float(i) / float(steps);
        vec2 offset = vec2(cos(angle), sin(angle)) * pixel * vOutlineWidth;
        alpha = max(alpha, AlphaAt(vCoord + offset));
        if (vOutlineWidth > 1.6) alpha = max(alpha, AlphaAt(vCoord + offset * 0.5));
    }
    return alpha;
}

void main()
{
    oColor = vOutlineWidth > 0.0 ? vec4(vColor.rgb, vColor.a * OutlineAlpha()) : IconColor();
}
