// Ground with bumps, which shine in the sun.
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
    vec2 place = Sheet(normal) * 0.4;
    normal = Bend(normal, texture(_NormalTex, place).rgb, _BumpScale);
    oColor = Seen(vColor.rgb * texture(_MainTex, place).rgb, normal, Shine(normal, _SpecCol.rgb, _SpecPower));
}
