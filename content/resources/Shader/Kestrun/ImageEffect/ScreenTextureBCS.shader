// Changes the brightness, contrast and saturation of the image.
shader "Kestrun/ImageEffect/ScreenTextureBCS"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _Brightness 1
property float _Contrast 1
property float _Saturation 1

fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 bright = color.rgb * _Brightness;
    vec3 gray = vec3(dot(bright, vec3(0.299, 0.587, 0.114)));
    oColor = vec4(mix(vec3(0.5), mix(gray, bright, _Saturation), _Contrast), color.a);
}
