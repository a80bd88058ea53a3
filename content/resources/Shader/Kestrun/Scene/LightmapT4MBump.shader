// Ground with four textures and their normal maps, which reflects the sun.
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
    vec4 shares = TextureShares();
    vec2 coord = GroundCoord(normal) / _Area.z;
    vec3 color = vColor.rgb * BlendTextures(shares, coord);
    vec3 bump = shares.x * texture(_SplatNormal0, coord * _SplatTiling.x).rgb +
        shares.y * texture(_SplatNormal1, coord * _SplatTiling.y).rgb +
        shares.z * texture(_SplatNormal2, coord * _SplatTiling.z).rgb +
        shares.w * texture(_SplatNormal3, coord * _SplatTiling.w).rgb;
    normal = ApplyBump(normal, bump, dot(shares, vec4(_BumpScale0, _BumpScale1, _BumpScale2, _BumpScale3)));
    vec3 reflection = shares.x * _SpecCol0.rgb + shares.y * _SpecCol1.rgb + shares.z * _SpecCol2.rgb + shares.w * _SpecCol3.rgb;
    float power = dot(shares, vec4(_SpecPower0, _SpecPower1, _SpecPower2, _SpecPower3));
    oColor = GroundColor(color, normal, SunReflection(normal, reflection, power));
}
