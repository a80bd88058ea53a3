// Monsters, spirits and the people of the valley. The other character shaders inherit from this one and only contain
// the differences.
shader "Kestrun/Role/KxCharacter"
queue 2100                              // after the scenery, so that the depth buffer says what hides the hero
property texture _MainTex white
property color _Color FFFFFF
property color _EmissiveCol 000000
property color _RampDarkCol FFFFFF      // a tint for areas in the shade
property color _RampLightCol FFFFFF     // a tint for areas in the light
property color _RimColor 70685C         // a line of light along the outline
property float _RimPower 2              // a higher value makes the line thinner
property float _RimIntensity 1
property float _RimDir 0.4              // how much brighter the line is on surfaces that face upwards
property float _Cull 2
property float _ZWrite 1
keyword HERO_POINT_LIGHT PLAIN FINE     // the page docs/shaders.md explains PLAIN and FINE
pass
  cull _Cull
  write _ZWrite

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vNormal;
varying vec4 vColor;
varying vec2 vCoord;

uniform float _HeroSeen;                // 0 if an object hides the hero, 1 if the player sees the hero anyway

uniform vec4 _HeroLightPos, _HeroLightCol;
uniform float _HeroLightRangeSq, _HeroLightIntensity;

// Lighting usually belongs to the fragment section, which computes it for each pixel. If the triangles are small and have
// no texture, the vertex section computes it for their corners. Then it needs the functions for lighting, too.
#if defined FINE && defined PLAIN && !defined ON_SHOW
#define LIT_AT_CORNERS
varying vec3 vLit, vShaded;             // the finished colour in full sunlight, and in the shadow
#endif

#ifdef VERTEX
// Sets the position of a vertex and the values that the fragment section reads. The parameter moves the vertex towards
// the camera, in metres.
void PlaceVertex(float towardsCamera)
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vNormal = v.normal;
    vColor = v.color * _Color;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = ToClip(v.position + ToCamera(v.position) * towardsCamera);
}

// Draws nothing if the hero is visible. If only its boots are hidden, no silhouette is needed.
void SkipIfVisible()
{
    if (_HeroSeen == 1.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);
}

// Sets the position of a vertex for the outline of a hidden hero. The outline only shows behind objects that are more
// than the first parameter in front of the hero, in metres. It is larger than the body by a thin line, which becomes
// thinner with a higher power. The line has the same width at every distance, up to 10 cm.
void PlaceOutline(float towardsCamera, float power)
{
    PlaceVertex(towardsCamera);
    vec3 grown = vWorld + vNormal * min(gl_Position.w * 0.007, 0.1) / power;
    gl_Position = ToClip(grown + ToCamera(grown) * towardsCamera);
    SkipIfVisible();
}
#endif
#if !defined VERTEX || defined LIT_AT_CORNERS
#ifdef ON_SHOW
// A character in a window has the keyword ON_SHOW. It always has the light of the valley's morning, wherever the player is.
// Like _Suns, MORNING contains the direction towards a light and its colour, and then the same for a second light.
#undef _Ambient
#undef _Suns
#define _Ambient vec4(0.573, 0.612, 0.761, 1.0)
#define _Suns MORNING
#define SECOND_SUN
const vec4 MORNING[4] = vec4[](vec4(0.732, 0.5, 0.463, 0.0), vec4(0.62, 0.43, 0.0, 0.0),
    vec4(0.0, 0.208, 0.978, 0.0), vec4(0.188, 0.18, 0.173, 0.0));
#endif
#include "look"

// Returns 0 for a surface that faces the camera, and 1 at the outline. A higher power makes the outline thinner.
float Outline(vec3 normal, float power)
{
    float edge = 1.0 - abs(dot(normal, ToCamera(vWorld))), width = 1.0 / power;
    return Ramp(1.0 - width, 1.0 - width * 0.4, edge);
}

#ifdef HERO_POINT_LIGHT
// Returns the light of the hero's lantern. The first parameter is the distance between the lantern and the plane of the
// surface. It is negative if the lantern is behind the surface. The other two are the limits of the cosine between the
// surface's normal and the direction to the lantern: up to the first limit the surface gets no light, and from the second
// one on it gets the full light.
vec3 HeroLight(float planeDistance, float noLight, float fullLight)
{
    vec3 toLantern = _HeroLightPos.xyz - vWorld;
    float squaredDistance = dot(toLantern, toLantern), fade = max(1.0 - squaredDistance / _HeroLightRangeSq, 0.0);
    // If the hero stands against a stone, the lantern can be inside it. The minimum distance prevents a round shadow
    // there.
    float minSquare = planeDistance < 0.0 ? 2.0 : 0.0;
    float facing = planeDistance * inversesqrt(max(squaredDistance, minSquare));
    return _HeroLightCol.rgb * (_HeroLightIntensity * fade * fade * Ramp(noLight, fullLight, facing));
}
#endif

// Returns the colour of the body in the light of its surroundings, with the line of light along its outline. The last
// parameter is the largest share of the sunlight that can reach it.
vec4 BodyColor(vec3 normal, float sun)
{
    vec4 base = vColor;
#ifndef PLAIN
    base *= texture(_MainTex, vCoord);
#endif
    base.rgb *= mix(_RampDarkCol.rgb, _RampLightCol.rgb, LightSteps(dot(normal, _Suns[0].xyz)));
    vec3 color = LitColor(base.rgb, vWorld, normal, sun) + _EmissiveCol.rgb;
#ifdef HERO_POINT_LIGHT
    // Add less lantern light to areas that are already bright, so that they don't become white in the sun.
    color += base.rgb * HeroLight(dot(normal, _HeroLightPos.xyz - vWorld), -0.25, 0.75) * clamp(1.15 - max(color.r, max(color.g, color.b)), 0.08, 1.0);
#endif
    color += _RimColor.rgb * (_RimIntensity * Outline(normal, _RimPower) * (1.0 - _RimDir + _RimDir * normal.y));
    return vec4(color, base.a);
}

vec4 BodyColor(vec3 normal)
{
    return BodyColor(normal, 1.0);
}

// Returns the finished colour: with less extreme highlights, and with fog.
vec4 FinalColor(vec4 color)
{
    return vec4(Fog(Soften(color.rgb)), color.a);
}

#ifndef VERTEX
out vec4 oColor;

vec3 Normal()
{
    return normalize(gl_FrontFacing ? vNormal : -vNormal);
}

// A hidden hero is drawn as a flat silhouette, like cut paper in the shade, with a little of the given colour. It has
// no details, because there is no depth test between the parts of its own body. The silhouette lies on a second one,
// which is brighter and a line wider.
const vec3 PAPER = vec3(0.96, 0.92, 0.80);

vec4 SilhouetteColor(vec4 color)
{
    return vec4(mix(PAPER * vec3(0.56, 0.62, 0.86), color.rgb, color.a * 0.4), 1.0 - _HeroSeen);
}

vec4 SilhouetteEdgeColor(vec4 color, float intensity)
{
    return vec4(mix(SilhouetteColor(color).rgb, PAPER, min(intensity * 0.1, 1.0)), 1.0 - _HeroSeen);
}
#endif
#endif

vertex
void main()
{
    PlaceVertex(0.0);
#ifdef LIT_AT_CORNERS
    vLit = FinalColor(BodyColor(vNormal, 1.0)).rgb;
    vShaded = FinalColor(BodyColor(vNormal, 0.0)).rgb;
#endif
}

fragment
void main()
{
#ifdef LIT_AT_CORNERS
    oColor = vec4(mix(vShaded, vLit, SunReaches()), vColor.a);
#else
    oColor = FinalColor(BodyColor(Normal()));
#endif
}
