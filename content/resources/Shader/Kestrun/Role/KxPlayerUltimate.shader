// A hero with full power. Its body reflects an image of the sky, and two bands of light move up on it.
shader "Kestrun/Role/KxPlayerUltimate"
from "Shader/Kestrun/Role/KxPlayer.shader"
property texture _FlowCubeTex black
property color _FlowCubeCol FFFFFF40
property float _FlowCubeSpeed 0.2
property color _FlowSpecCol1 FFFFFF80
property float _FlowSpecPower1 25
property float _FlowSpecSpeed1 0.5
property color _FlowSpecCol2 FFFFFF80
property float _FlowSpecPower2 20
property float _FlowSpecSpeed2 0.3

fragment
// Returns how bright a band of light is at this pixel. A higher power makes the band thinner.
float Band(float power, float speed, float start)
{
    float wave = 0.5 + 0.5 * cos(6.2832 * (vWorld.y * 0.5 - _Time.x * speed + start));
    return Ramp(0.2, 0.6, pow(wave, power));
}

// Adds light to a colour. Bright colours get less of it, so that they don't become white.
vec3 AddLight(vec3 color, vec4 light, float share)
{
    return color + (1.0 - min(color, 1.0)) * light.rgb * (light.a * share);
}

void main()
{
    vec3 normal = Normal(), direction = reflect(-ToCamera(vWorld), normal);
    float turn = _Time.x * _FlowCubeSpeed * 6.2832;
    direction.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * direction.xz;
    vec4 color = BodyColor(normal);
    color.rgb = AddLight(color.rgb, SamplePanorama(_FlowCubeTex, direction) * _FlowCubeCol, 1.0);
    color.rgb = AddLight(color.rgb, _FlowSpecCol1, Band(_FlowSpecPower1, _FlowSpecSpeed1, 0.0));
    color.rgb = AddLight(color.rgb, _FlowSpecCol2, Band(_FlowSpecPower2, _FlowSpecSpeed2, 0.5));
    oColor = FinalColor(color);
}
