// Removes the colours of the image gradually.
shader "Kestrun/ImageEffect/ScreenTextureGrayScale"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _Grayscale 1     // 0 keeps the colours, 1 removes them

fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    float gray = dot(color.rgb, vec3(0.299, 0.587, 0.114));
    oColor = vec4(mix(color.rgb, vec3(gray), _Grayscale), color.a);
}
