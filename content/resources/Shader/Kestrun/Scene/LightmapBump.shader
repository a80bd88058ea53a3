// Ground with a normal map, which reflects the sun.
shader "Kestrun/Scene/LightmapBump"
from "Shader/Kestrun/Scene/Lightmap.shader"
property texture _NormalTex bump
property float _BumpScale 1
property color _SpecCol 4A463C
property float _SpecPower 12

fragment
void main()
{
    vec3 normal = Normal();
    vec2 coord = GroundCoord(normal) * 0.4;
    normal = ApplyBump(normal, texture(_NormalTex, coord).rgb, _BumpScale);
    oColor = GroundColor(vColor.rgb * texture(_MainTex, coord).rgb, normal, SunReflection(normal, _SpecCol.rgb, _SpecPower));
}
