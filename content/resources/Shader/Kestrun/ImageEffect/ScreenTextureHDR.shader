// Shows the image as if the eyes had to get used to the light. If both values are 1, the image doesn't change.
shader "Kestrun/ImageEffect/ScreenTextureHDR"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _Exposure 1
property float _WhitePoint 1    // this brightness becomes white

fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 light = color.rgb * _Exposure;
    oColor = vec4(light * (1.0 + light / max(_WhitePoint * _WhitePoint, 0.0001)) / (1.0 + light), color.a);
}
