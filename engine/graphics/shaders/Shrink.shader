// Copies an image over a target that is much smaller. Each pixel becomes the average of all pixels of the image that it
// covers, so that small details don't flicker.
shader "Engine/Shrink"
from "Engine/Blit"

fragment
out vec4 oColor;
void main()
{
    // Reading a point between four pixels returns their average, so a quarter of the points is enough.
    ivec2 count = ivec2(ceil(_MainTex_TexelSize.zw * _Screen.zw * 0.5));
    vec2 step = _Screen.zw / vec2(count), first = vCoord - (_Screen.zw - step) * 0.5;
    vec4 sum = vec4(0.0);
    for (int y = 0; y < count.y; y++)
        for (int x = 0; x < count.x; x++)
            sum += texture(_MainTex, first + step * vec2(x, y));
    oColor = sum / float(count.x * count.y);
}
