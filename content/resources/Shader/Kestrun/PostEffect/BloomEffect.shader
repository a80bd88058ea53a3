// Makes bright parts of the image glow. Pass 0 finds them, pass 1 blurs them in one direction, and pass 2 adds the glow
// to the image.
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
    // Objects that are only lit never reach this brightness, so they don't glow.
    vec3 color = texture(_MainTex, vCoord).rgb;
    float brightest = max(color.r, max(color.g, color.b));
    oColor = vec4(max(color - _colorThreshold.rgb, 0.0) * smoothstep(0.89, 0.95, brightest), 1.0);
}

pass "blur"
fragment
out vec4 oColor;
void main()
{
    // The blur has the same width relative to the image at every resolution. It is bright close to the light, and faint
    // further away.
    const float SAMPLES = 8.0, REACH = 0.08;
    vec2 step = _offsets.xy * _MainTex_TexelSize.xy * max(_MainTex_TexelSize.w * REACH, 1.0) / SAMPLES;
    vec3 sum = texture(_MainTex, vCoord).rgb;
    float total = 1.0;
    for (float i = 1.0; i <= SAMPLES; i++)
    {
        float x = i / SAMPLES, weight = 0.7 * exp(-14.0 * x * x) + 0.3 * (1.0 - x * x);
        sum += (texture(_MainTex, vCoord + step * i).rgb + texture(_MainTex, vCoord - step * i).rgb) * weight;
        total += weight * 2.0;
    }
    oColor = vec4(sum / total, 1.0);
}

pass "add"
fragment
out vec4 oColor;
void main()
{
    vec4 color = texture(_MainTex, vCoord);
    vec3 glow = min(texture(_BlurTex, vCoord).rgb * _bloomColor.rgb * (_bloomFactor * 10.0), 1.0);
    // Add less to bright colours, so that they don't become too bright.
    oColor = vec4(color.rgb + glow * (1.0 - color.rgb), color.a);
}
