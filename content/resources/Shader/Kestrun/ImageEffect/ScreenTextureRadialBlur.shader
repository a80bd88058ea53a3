// Everything but the middle streams away from there.
shader "Kestrun/ImageEffect/ScreenTextureRadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _SampleDist 0.5      // how far
property float _SampleStrength 2    // how soon, from the middle

fragment
out vec4 oColor;
void main()
{
    oColor = Streaming(vCoord, _SampleDist, _SampleStrength);
}
