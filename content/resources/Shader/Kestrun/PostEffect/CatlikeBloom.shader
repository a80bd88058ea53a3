// Some things glow: 0 takes them out of the picture, 1 makes that smaller, 2 larger again, 3 adds it to the picture.
shader "Kestrun/PostEffect/CatlikeBloom"
from "Shader/Kestrun/PostEffect/PostEffectBloom.shader"
property float _Threshold 0
property float _Intensity 1
property texture _SourceTex black       // the picture
property texture _BloomTex black        // the things alone

pass "find"
fragment
void main()
{
    oColor = Above(texture(_BloomTex, vCoord), _Threshold);
}

pass "smaller"
fragment
void main()
{
    oColor = Near(1.0);
}

pass "larger"
  blend add
fragment
void main()
{
    oColor = vec4(Near(0.5).rgb, 1.0);
}

pass "add"
fragment
void main()
{
    vec4 source = texture(_SourceTex, vCoord), things = texture(_BloomTex, vCoord);
    vec3 color = mix(source.rgb, things.rgb, things.a);
    oColor = vec4(color + min(texture(_MainTex, vCoord).rgb * _Intensity, 1.0) * (1.0 - color), 1.0);
}
