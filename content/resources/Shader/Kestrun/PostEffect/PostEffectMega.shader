// Applies several effects to a camera's image in one step. Pass 0 applies the effects that the keywords enable, pass 1
// only copies, and pass 2 enlarges the image of the glow.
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
    vec2 coord = vCoord;
#ifdef WATER_WAVE
    vec3 waves = vec3(_WW_DistanceFactor, _WW_TimeFactor, _WW_TotalFactor);
    coord = RippleCoord(coord, _WW_StartPos.xy, waves, vec2(_WW_CurWaveDis, _WW_WaveWidth));
#endif
#ifdef RADIAL_BLUR
    oColor = RadialBlur(coord, _RB_SampleDist, _RB_SampleStrength);
#else
    oColor = texture(_MainTex, coord);
#endif
#ifdef BLOOM
    vec3 glow = min(texture(_BloomTex, coord).rgb * _BloomIntensity, 1.0);
    // If the image has a transparent background, the glow also covers pixels outside the objects. There the alpha must
    // increase with the glow.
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
    // Read four pixels and use the average, so that the pixels of the small image aren't visible.
    vec2 diagonal = _MainTex_TexelSize.xy * 0.5, otherDiagonal = vec2(diagonal.x, -diagonal.y);
    oColor = (texture(_MainTex, vCoord + diagonal) + texture(_MainTex, vCoord - diagonal)
        + texture(_MainTex, vCoord + otherDiagonal) + texture(_MainTex, vCoord - otherDiagonal)) * 0.25;
}
