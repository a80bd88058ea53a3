// Bright places glow: 0 finds them, 1 blurs them along one side, 2 adds them to the picture.
shader "Kestrun/PostEffect/BloomEffect"
from "Shader/Kestrun/ImageEffect/ScreenTexture.shader"
property color _colorThreshold 000000
property vector _offsets 0 1 0 0        // in pixels
property texture _BlurTex black
property color _bloomColor FFFFFF
property float _bloomFactor 0.5

pass "find"
fragment
out vec4 oColor;
void main()
{
    // Nothing that is only lit becomes as bright as a light.
    vec3 color = texture(_MainTex, vCoord).rgb;
    float brightest = max(color.r, max(color.g, color.b));
    oColor = vec4(max(color - _colorThreshold.rgb, 0.0) * smoothstep(0.89, 0.95, brightest), 1.0);
}

pass "blur"
fragment
out vec4 oColor;
void main()
{
    // As far in any size of the picture: bright around the light, and faint far beyond.
    const float LOOKS = 8.0, REACH = 0.08;
    vec2 step = _offsets.xy * _MainTex_TexelSize.xy * max(_MainTex_TexelSize.w * REACH, 1.0) / LOOKS;
    vec3 sum = texture(_MainTex, vCoord).rgb;
    float all = 1.0;
    for (float i = 1.0; i <= LOOKS; i++)
    {
        float x = i / LOOKS, share = 0.7 * exp(-14.0 * x * x) + 0.3 * (1.0 - x * x);
        sum += (texture(_MainTex, vCoord + step * i).rgb + texture(_MainTex, vCoord - step * i).rgb) * share;
        all += share * 2.0;
    }
    oColor = vec4(sum / all, 1.0);
}

pass "add"
fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 glow = min(texture(_BlurTex, vCoord).rgb * _bloomColor.rgb * (_bloomFactor * 10.0), 1.0);
    // What is white already doesn't become whiter.
    oColor = vec4(color.rgb + glow * (1.0 - color.rgb), color.a);
}
