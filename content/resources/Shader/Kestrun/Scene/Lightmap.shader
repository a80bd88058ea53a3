// Ground whose alpha says how much of the sun's light gets there, past all that always stands in its way. A picture lies on
// it, as often as it has room. The other shaders for ground begin with this one, and can let it rain.
shader "Kestrun/Scene/Lightmap"
from "Engine/Lit"
property float _EnableRain 0
property texture _RainTex black         // red: how far from its middle a drop's ring is, green: when it falls
property float _RainIntensity 0.8
property float _RainSpecMultiplier 3    // how much more wet ground shines
property float _RainTiling 0.5          // how often that picture lies on a metre
keyword RAIN
tag SunInAlpha true                     // where that is 0, the engine looks for no shadows

shared
#ifndef VERTEX
#include "look"
out vec4 oColor;

// Where a pixel is on a sheet that lies on the ground and hangs down its steep sides.
vec2 Sheet(vec3 normal)
{
    return vWorld.xz + normal.xz * vWorld.y;
}

vec3 Normal()
{
    return Unit(gl_FrontFacing ? vNormal : -vNormal);
}

// Turned as a picture of bumps says.
vec3 Bend(vec3 normal, vec3 bump, float scale)
{
    return normalize(normal + vec3(bump.x * 2.0 - 1.0, 0.0, bump.y * 2.0 - 1.0) * scale);
}

// The sun as the ground mirrors it; the higher the power, the smaller.
vec3 Shine(vec3 normal, vec3 color, float power)
{
    float facing = max(dot(normal, normalize(_Suns[0].xyz + ToCamera(vWorld))), 0.0);
    return color * _Suns[1].rgb * (pow(facing, power) * vColor.a);
}

// Ground of a colour, with what it mirrors.
vec4 Seen(vec3 color, vec3 normal, vec3 shine)
{
    color *= GatherLight(vWorld, normal, vColor.a);
#ifdef RAIN
    float rain = _EnableRain * _RainIntensity;
    vec2 drop = texture(_RainTex, vWorld.xz * _RainTiling).rg;
    float age = fract(_Time.x * 0.8 + drop.g);
    float ring = Ramp(0.12, 0.0, abs(drop.r - age)) * (1.0 - age) * normal.y;
    color = color * (1.0 - 0.4 * rain) + _Ambient.rgb * (0.5 * ring * rain);
    shine *= mix(1.0, _RainSpecMultiplier, rain);
#endif
    return vec4(Fog(Soften(color + shine)), 1.0);
}

// Ground in nothing but its own colours.
vec4 SeenPlain()
{
#if defined FACETS && !defined RAIN
    return vec4(Facet(), 1.0);
#else
    return Seen(vColor.rgb, Normal(), vec3(0.0));
#endif
}
#endif

vertex
void main()
{
    Vertex v = ReadVertex();
    Place(v);
#ifdef FACETS
    vLit = Fog(Soften(vColor.rgb * GatherLight(v.position, v.normal, vColor.a)));
    vShaded = Fog(Soften(vColor.rgb * GatherLight(v.position, v.normal, 0.0)));
#endif
}

fragment
void main()
{
    vec3 normal = Normal();
    oColor = Seen(vColor.rgb * texture(_MainTex, Sheet(normal) * 0.4).rgb, normal, vec3(0.0));
}
