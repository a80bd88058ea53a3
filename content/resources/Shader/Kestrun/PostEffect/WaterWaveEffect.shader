// A ring of water that runs outwards bends what lies under it.
shader "Kestrun/PostEffect/WaterWaveEffect"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _distanceFactor 40
property float _timeFactor 25
property float _totalFactor 0.7
property float _waveWidth 0.4
property float _curWaveDis 0            // the ring's radius, in heights of the picture
property vector _startPos 0.5 0.5 0 0

fragment
out vec4 oColor;
void main()
{
    vec2 away = vCoord - _startPos.xy;
    away.x *= _MainTex_TexelSize.z / _MainTex_TexelSize.w;
    float distance = length(away);
    // High in the ring's middle, gone at its edges.
    float height = max(1.0 - abs(distance - _curWaveDis) / max(_waveWidth * 0.5, 0.001), 0.0);
    float wave = sin(distance * _distanceFactor - _Time.x * _timeFactor) * height * _totalFactor * 0.02;
    vec2 bend = away / max(distance, 0.001) * wave;
    bend.x *= _MainTex_TexelSize.w / _MainTex_TexelSize.z;
    oColor = texture(_MainTex, clamp(vCoord + bend, 0.0, 1.0));
}
