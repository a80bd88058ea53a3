// Ground of four kinds, each with a picture of its own; another one says where each lies, in its four channels.
shader "Kestrun/Scene/LightmapT4M"
from "Shader/Kestrun/Scene/Lightmap.shader"
property texture _Splat0 white
property texture _Splat1 white
property texture _Splat2 white
property texture _Splat3 white
property texture _Control white
property vector _Area -56 -56 120 0         // smallest x and z, and how far it all reaches from there
property vector _SplatTiling 50 50 50 50    // how often each picture lies there, from side to side

shared
#ifndef VERTEX
// How much of each kind is here.
vec4 Kinds()
{
    vec4 kinds = texture(_Control, (vWorld.xz - _Area.xy) / _Area.z);
    return kinds / max(dot(kinds, vec4(1.0)), 0.001);
}

vec3 Blend(vec4 kinds, vec2 place)
{
    return kinds.x * texture(_Splat0, place * _SplatTiling.x).rgb + kinds.y * texture(_Splat1, place * _SplatTiling.y).rgb +
        kinds.z * texture(_Splat2, place * _SplatTiling.z).rgb + kinds.w * texture(_Splat3, place * _SplatTiling.w).rgb;
}
#endif

fragment
void main()
{
    vec3 normal = Normal();
    oColor = Seen(vColor.rgb * Blend(Kinds(), Sheet(normal) / _Area.z), normal, vec3(0.0));
}
