// Makes single objects glow, for the component CatlikeBloomEffect. BloomEffect and PostEffectBloom are for whole images.
// Pass 0 finds their bright parts, pass 1 makes this image smaller, pass 2 makes it larger again, and pass 3 adds it to the
// camera's image.
shader "Kestrun/PostEffect/CatlikeBloom"
from "Shader/Kestrun/PostEffect/PostEffectBloom.shader"
property float _Threshold 0
property float _Intensity 1
property texture _SourceTex black       // the camera's image
property texture _BloomTex black        // an image that only contains the glowing objects

pass "find"
fragment
void main()
{
    oColor = KeepBright(texture(_BloomTex, vCoord), _Threshold);
}

pass "smaller"
fragment
void main()
{
    oColor = ReadAround(1.0);
}

pass "larger"
  blend add
fragment
void main()
{
    oColor = vec4(ReadAround(0.5).rgb, 1.0);
}

pass "add"
fragment
void main()
{
    vec4 source = texture(_SourceTex, vCoord), objects = texture(_BloomTex, vCoord);
    vec3 color = mix(source.rgb, objects.rgb, objects.a);
    oColor = vec4(color + min(texture(_MainTex, vCoord).rgb * _Intensity, 1.0) * (1.0 - color), 1.0);
}
