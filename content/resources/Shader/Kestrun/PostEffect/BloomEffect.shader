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
    vec3 color = texture(_MainTex, vCoord).rgb;
    float brightest = max(color.r, max(color.g, color.b));
    oColor = vec4(max(color - _colorThreshold.rgb, 0.0) * smoothstep(0.7, 1.0, brightest), 1.0);
}

pass "blur"
fragment
out vec4 oColor;
void main()
{
    // Between two pixels the texture unit mixes both: three looks to each side stand for six.
    vec2 step = _offsets.xy * _MainTex_TexelSize.xy;
    vec4 sum = texture(_MainTex, vCoord) * 0.1964;
    sum += (texture(_MainTex, vCoord + step * 1.41) + texture(_MainTex, vCoord - step * 1.41)) * 0.2969;
    sum += (texture(_MainTex, vCoord + step * 3.29) + texture(_MainTex, vCoord - step * 3.29)) * 0.0945;
    sum += (texture(_MainTex, vCoord + step * 5.18) + texture(_MainTex, vCoord - step * 5.18)) * 0.0104;
    oColor = sum;
}

pass "add"
fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 glow = texture(_BlurTex, vCoord).rgb * _bloomColor.rgb * _bloomFactor;
    // What is white already doesn't become whiter.
    oColor = vec4(color.rgb + glow * (1.0 - color.rgb), color.a);
}
