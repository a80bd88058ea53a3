// All that a camera's picture goes through, at once: 0 does what the keywords say, 1 only copies, 2 enlarges the glow.
shader "Kestrun/PostEffect/PostEffectMega"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property float _RB_SampleDist 0.5
property float _RB_SampleStrength 2
property vector _WW_StartPos 0.5 0.5 0 0
property float _WW_DistanceFactor 40
property float _WW_TimeFactor 25
property float _WW_TotalFactor 0.7
property float _WW_WaveWidth 0.4
property float _WW_CurWaveDis 0
property texture _BloomTex black
property float _BloomIntensity 0.8
keyword RADIAL_BLUR WATER_WAVE BLOOM

pass "final"
fragment
out vec4 oColor;
void main()
{
    vec2 place = vCoord;
#ifdef WATER_WAVE
    vec3 waves = vec3(_WW_DistanceFactor, _WW_TimeFactor, _WW_TotalFactor);
    place = Rippled(place, _WW_StartPos.xy, waves, vec2(_WW_CurWaveDis, _WW_WaveWidth));
#endif
#ifdef RADIAL_BLUR
    oColor = Streaming(place, _RB_SampleDist, _RB_SampleStrength);
#else
    oColor = texture(_MainTex, place);
#endif
#ifdef BLOOM
    vec3 glow = min(texture(_BloomTex, place).rgb * _BloomIntensity, 1.0);
    // A figure without a background glows beyond its outline: there the glow alone covers what lies behind.
    float alpha = mix(oColor.a, 1.0, max(glow.r, max(glow.g, glow.b)));
    vec3 color = oColor.rgb * oColor.a;
    oColor = vec4((color + glow * (1.0 - color)) / max(alpha, 0.001), alpha);
#endif
}

pass "copy"
fragment
out vec4 oColor;
void main()
{
    oColor = texture(_MainTex, vCoord);
}

pass "soft"
fragment
out vec4 oColor;
void main()
{
    // The small picture's pixels don't show when four looks melt them.
    vec2 beside = _MainTex_TexelSize.xy * 0.5, across = vec2(beside.x, -beside.y);
    oColor = (texture(_MainTex, vCoord + beside) + texture(_MainTex, vCoord - beside)
        + texture(_MainTex, vCoord + across) + texture(_MainTex, vCoord - across)) * 0.25;
}
