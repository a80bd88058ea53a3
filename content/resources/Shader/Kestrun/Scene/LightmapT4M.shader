// Ground with four textures. The four channels of another texture say how much of each is visible at a point. The quality
// panel recognises such ground by the text "T4M" in the shader's name.
shader "Kestrun/Scene/LightmapT4M"
from "Shader/Kestrun/Scene/Lightmap.shader"
property texture _Splat0 white
property texture _Splat1 white
property texture _Splat2 white
property texture _Splat3 white
property texture _Control white
property vector _Area -56 -56 120 0         // the smallest x and z of the ground, and the length of its sides, in metres
property vector _SplatTiling 50 50 50 50    // how often each texture repeats over the whole ground

shared
#ifndef VERTEX
// Returns the share of each texture at this pixel. The sum is 1.
vec4 TextureShares()
{
    vec4 shares = texture(_Control, (vWorld.xz - _Area.xy) / _Area.z);
    return shares / max(dot(shares, vec4(1.0)), 0.001);
}

vec3 BlendTextures(vec4 shares, vec2 coord)
{
    return shares.x * texture(_Splat0, coord * _SplatTiling.x).rgb + shares.y * texture(_Splat1, coord * _SplatTiling.y).rgb +
        shares.z * texture(_Splat2, coord * _SplatTiling.z).rgb + shares.w * texture(_Splat3, coord * _SplatTiling.w).rgb;
}
#endif

fragment
void main()
{
    vec3 normal = Normal();
    oColor = GroundColor(vColor.rgb * BlendTextures(TextureShares(), GroundCoord(normal) / _Area.z), normal, vec3(0.0));
}
