// Ground of four kinds with bumps, which shine in the sun.
shader "Kestrun/Scene/LightmapT4MBump"
from "Shader/Kestrun/Scene/LightmapT4M.shader"
property texture _SplatNormal0 bump
property float _BumpScale0 1
property color _SpecCol0 4A463C
property float _SpecPower0 12
property texture _SplatNormal1 bump
property float _BumpScale1 1
property color _SpecCol1 4A463C
property float _SpecPower1 12
property texture _SplatNormal2 bump
property float _BumpScale2 1
property color _SpecCol2 4A463C
property float _SpecPower2 12
property texture _SplatNormal3 bump
property float _BumpScale3 1
property color _SpecCol3 4A463C
property float _SpecPower3 12

fragment
void main()
{
    vec3 normal = Normal();
    vec4 kinds = Kinds();
    vec2 place = Sheet(normal) / _Area.z;
    vec3 color = vColor.rgb * Blend(kinds, place);
    vec3 bump = kinds.x * texture(_SplatNormal0, place * _SplatTiling.x).rgb +
        kinds.y * texture(_SplatNormal1, place * _SplatTiling.y).rgb +
        kinds.z * texture(_SplatNormal2, place * _SplatTiling.z).rgb +
        kinds.w * texture(_SplatNormal3, place * _SplatTiling.w).rgb;
    normal = Bend(normal, bump, dot(kinds, vec4(_BumpScale0, _BumpScale1, _BumpScale2, _BumpScale3)));
    vec3 shine = kinds.x * _SpecCol0.rgb + kinds.y * _SpecCol1.rgb + kinds.z * _SpecCol2.rgb + kinds.w * _SpecCol3.rgb;
    float power = dot(kinds, vec4(_SpecPower0, _SpecPower1, _SpecPower2, _SpecPower3));
    oColor = Seen(color, normal, Shine(normal, shine, power));
}
