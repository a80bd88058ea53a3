// Bends the image as if a ring of water moved outwards over it.
shader "Kestrun/PostEffect/WaterWaveEffect"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _distanceFactor 40
property float _timeFactor 25
property float _totalFactor 0.7
property float _waveWidth 0.4
property float _curWaveDis 0
property vector _startPos 0.5 0.5 0 0

fragment
out vec4 oColor;
void main()
{
    vec3 waves = vec3(_distanceFactor, _timeFactor, _totalFactor);
    oColor = texture(_MainTex, RippleCoord(vCoord, _startPos.xy, waves, vec2(_curWaveDis, _waveWidth)));
}
