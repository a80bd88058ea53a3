// Everything but the middle streams away from there.
shader "Kestrun/ImageEffect/ScreenTextureRadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _SampleDist 0.5      // how far
property float _SampleStrength 2    // how soon, from the middle

shared
const int SAMPLES = 8;

fragment
out vec4 oColor;
void main()
{
    vec2 away = vCoord - 0.5;
    float amount = clamp(length(away) * _SampleStrength, 0.0, 1.0);
    vec2 step = away * (_SampleDist * amount * 0.25 / float(SAMPLES));
    vec4 sum = texture(_MainTex, vCoord);
    for (int i = 1; i < SAMPLES; i++)
        sum += texture(_MainTex, vCoord - step * float(i));
    oColor = sum / float(SAMPLES);
}
