// Ground with a texture that repeats. The alpha of a vertex colour says how much sunlight can reach the vertex past all
// objects that never move. The other ground shaders inherit from this one, including the rain. None of them needs a light
// map: their names contain "Lightmap" so that the quality panel recognises them.
shader "Kestrun/Scene/Lightmap"
from "Engine/Lit"
property float _EnableRain 0
property texture _RainTex black         // red: the distance from a raindrop's centre, green: when the drop falls
property float _RainIntensity 0.8
property float _RainSpecMultiplier 3    // how much stronger wet ground reflects the sun
property float _RainTiling 0.5          // how often this texture repeats in a metre
keyword RAIN
tag SunInAlpha true                     // the engine computes no shadows where alpha is 0

shared
#ifndef VERTEX
#include "look"
out vec4 oColor;

// Returns the texture coordinate of a pixel, in metres. The texture lies on the ground and continues down steep slopes.
vec2 GroundCoord(vec3 normal)
{
    return vWorld.xz + normal.xz * vWorld.y;
}

vec3 Normal()
{
    return UnitNormal(gl_FrontFacing ? vNormal : -vNormal);
}

// Returns the normal after it was turned by a colour of a normal map.
vec3 ApplyBump(vec3 normal, vec3 bump, float scale)
{
    return normalize(normal + vec3(bump.x * 2.0 - 1.0, 0.0, bump.y * 2.0 - 1.0) * scale);
}

// Returns the sunlight that the ground reflects towards the camera. A higher power makes the bright area smaller.
vec3 SunReflection(vec3 normal, vec3 color, float power)
{
    float facing = max(dot(normal, normalize(_Suns[0].xyz + ToCamera(vWorld))), 0.0);
    return color * _Suns[1].rgb * (pow(facing, power) * vColor.a);
}

// Returns the finished colour of the ground, with light, rain and fog. The last parameter is the reflected sunlight.
vec4 GroundColor(vec3 color, vec3 normal, vec3 reflection)
{
    color *= GatherLight(vWorld, normal, vColor.a);
#ifdef RAIN
    float rain = _EnableRain * _RainIntensity;
    vec2 drop = texture(_RainTex, vWorld.xz * _RainTiling).rg;
    float age = fract(_Time.x * 0.8 + drop.g);
    float ring = Ramp(0.12, 0.0, abs(drop.r - age)) * (1.0 - age) * normal.y;
    color = color * (1.0 - 0.4 * rain) + _Ambient.rgb * (0.5 * ring * rain);
    reflection *= mix(1.0, _RainSpecMultiplier, rain);
#endif
    return vec4(Fog(Soften(color + reflection)), 1.0);
}

// Returns the finished colour of ground without a texture. With the keyword FACETS, the vertex section has already
// computed it for each triangle, and "FacetColor" of the shader Engine/Lit only adds the shadows.
vec4 PlainGroundColor()
{
#if defined FACETS && !defined RAIN
    return vec4(FacetColor(), 1.0);
#else
    return GroundColor(vColor.rgb, Normal(), vec3(0.0));
#endif
}
#endif

vertex
void main()
{
    Vertex v = ReadVertex();
    PlaceVertex(v);
#ifdef FACETS
    vLit = Fog(Soften(vColor.rgb * GatherLight(v.position, v.normal, vColor.a)));
    vShaded = Fog(Soften(vColor.rgb * GatherLight(v.position, v.normal, 0.0)));
#endif
}

fragment
void main()
{
    vec3 normal = Normal();
    oColor = GroundColor(vColor.rgb * texture(_MainTex, GroundCoord(normal) * 0.4).rgb, normal, vec3(0.0));
}
