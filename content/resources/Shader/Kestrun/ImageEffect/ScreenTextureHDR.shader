// As eyes see that aren't used to the light yet. With both at 1 the picture is as it was.
shader "Kestrun/ImageEffect/ScreenTextureHDR"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _Exposure 1
property float _WhitePoint 1    // what is as bright as this becomes white

fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 light = color.rgb * _Exposure;
    oColor = vec4(light * (1.0 + light / max(_WhitePoint * _WhitePoint, 0.0001)) / (1.0 + light), color.a);
}
