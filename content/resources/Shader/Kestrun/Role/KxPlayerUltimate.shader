// A hero at the height of his power: the sky plays on him, and two lights run up his body.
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
// How much of a light is where this pixel is; the higher the power, the finer the light.
float Band(float power, float speed, float start)
{
    float wave = 0.5 + 0.5 * cos(6.2832 * (vWorld.y * 0.5 - _Time.x * speed + start));
    return Ramp(0.2, 0.6, pow(wave, power));
}

// Light over a colour, which it never burns out.
vec3 Over(vec3 color, vec4 light, float share)
{
    return color + (1.0 - min(color, 1.0)) * light.rgb * (light.a * share);
}

void main()
{
    vec3 normal = Normal(), way = reflect(-ToCamera(vWorld), normal);
    float turn = _Time.x * _FlowCubeSpeed * 6.2832;
    way.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * way.xz;
    vec4 color = Body(normal);
    color.rgb = Over(color.rgb, Around(_FlowCubeTex, way) * _FlowCubeCol, 1.0);
    color.rgb = Over(color.rgb, _FlowSpecCol1, Band(_FlowSpecPower1, _FlowSpecSpeed1, 0.0));
    color.rgb = Over(color.rgb, _FlowSpecCol2, Band(_FlowSpecPower2, _FlowSpecSpeed2, 0.5));
    oColor = Seen(color);
}
