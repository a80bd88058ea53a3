// Blurs the image along lines from its centre. The centre itself stays sharp.
shader "Kestrun/ImageEffect/ScreenTextureRadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _SampleDist 0.5      // the length of the blur
property float _SampleStrength 2    // with a higher value, the full length is reached closer to the centre

fragment
out vec4 oColor;
void main()
{
    oColor = RadialBlur(vCoord, _SampleDist, _SampleStrength);
}
