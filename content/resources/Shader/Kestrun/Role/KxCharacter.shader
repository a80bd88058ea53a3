// Beasts, spirits and the valley's people. The other role shaders begin with this one and say what is special in them.
shader "Kestrun/Role/KxCharacter"
queue 2100                              // after the scenery: who is hidden by it is looked for before others come
property texture _MainTex white
property color _Color FFFFFF
property color _EmissiveCol 000000
property color _RampDarkCol FFFFFF      // tints what lies in the shade
property color _RampLightCol FFFFFF     // and what lies in the light
property color _RimColor 70685C         // a line of light along the outline
property float _RimPower 2              // the higher, the finer the line
property float _RimIntensity 1
property float _RimDir 0.4              // how much of it comes from above
property float _Cull 2
property float _ZWrite 1
keyword HERO_POINT_LIGHT PLAIN FINE
pass
  cull _Cull
  write _ZWrite

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vNormal;
varying vec4 vColor;
varying vec2 vCoord;

uniform float _HeroSeen;                // from 0 where something hides him to 1 where the player sees him anyway

uniform vec4 _HeroLightPos, _HeroLightCol;
uniform float _HeroLightRangeSq, _HeroLightIntensity;

#if defined FINE && defined PLAIN && !defined ON_SHOW
#define LIT_AT_CORNERS
varying vec3 vLit, vShaded;             // the finished colour with all of the sun that gets here, and without it
#endif

#ifdef VERTEX
// A vertex in its place, or so far before it as the camera sees it.
void Place(float before)
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vNormal = v.normal;
    vColor = v.color * _Color;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
    gl_Position = ToClip(v.position + ToCamera(v.position) * before);
}

// Whose boots alone are hidden needs no second figure.
void LeaveIfSeen()
{
    if (_HeroSeen == 1.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);
}

// The same for who may be hidden: only what hides him by more than so much does. He grows by a line along his outline, which is
// the finer the higher the power, and no thicker than an arm however far away he is.
void PlaceHidden(float before, float power)
{
    Place(before);
    vec3 grown = vWorld + vNormal * min(gl_Position.w * 0.007, 0.1) / power;
    gl_Position = ToClip(grown + ToCamera(grown) * before);
    LeaveIfSeen();
}
#endif
#if !defined VERTEX || defined LIT_AT_CORNERS
#ifdef ON_SHOW
// Who stands in a window is lit as in the valley's morning, wherever the player is.
#undef _Ambient
#undef _Suns
#define _Ambient vec4(0.573, 0.612, 0.761, 1.0)
#define _Suns MORNING
#define SECOND_SUN
const vec4 MORNING[4] = vec4[](vec4(0.732, 0.5, 0.463, 0.0), vec4(0.62, 0.43, 0.0, 0.0),
    vec4(0.0, 0.208, 0.978, 0.0), vec4(0.188, 0.18, 0.173, 0.0));
#endif
#include "look"

// From 0 where a surface looks at the camera to 1 where it turns away. A higher power leaves a finer line.
float Outline(vec3 normal, float power)
{
    float edge = 1.0 - abs(dot(normal, ToCamera(vWorld))), width = 1.0 / power;
    return Ramp(1.0 - width, 1.0 - width * 0.4, edge);
}

#ifdef HERO_POINT_LIGHT
// The light that the hero carries, so far before a surface. What faces it by less than the first value gets none, from the second on
// all of it.
vec3 HeroLight(float before, float none, float all)
{
    vec3 way = _HeroLightPos.xyz - vWorld;
    float away = dot(way, way), left = max(1.0 - away / _HeroLightRangeSq, 0.0);
    // Where he leans on a stone it may hang within that, and would throw a round shade on the stone's face.
    float facing = before * inversesqrt(before < 0.0 ? max(away, 2.0) : away);
    return _HeroLightCol.rgb * (_HeroLightIntensity * left * left * Ramp(none, all, facing));
}
#endif

// The body in the light of the place, with its outline.
vec4 Body(vec3 normal, float sun)
{
    vec4 base = vColor;
#ifndef PLAIN
    base *= texture(_MainTex, vCoord);
#endif
    base.rgb *= mix(_RampDarkCol.rgb, _RampLightCol.rgb, LightSteps(dot(normal, _Suns[0].xyz)));
    vec3 color = Paint(base.rgb, vWorld, normal, sun) + _EmissiveCol.rgb;
#ifdef HERO_POINT_LIGHT
    // A lantern is bright in the dark: whom the sun reaches doesn't burn out.
    color += base.rgb * HeroLight(dot(normal, _HeroLightPos.xyz - vWorld), -0.25, 0.75) * clamp(1.15 - max(color.r, max(color.g, color.b)), 0.08, 1.0);
#endif
    color += _RimColor.rgb * (_RimIntensity * Outline(normal, _RimPower) * (1.0 - _RimDir + _RimDir * normal.y));
    return vec4(color, base.a);
}

vec4 Body(vec3 normal)
{
    return Body(normal, 1.0);
}

// As it is seen from here.
vec4 Seen(vec4 color)
{
    return vec4(Fog(Soften(color.rgb)), color.a);
}

#ifndef VERTEX
out vec4 oColor;

vec3 Normal()
{
    return normalize(gl_FrontFacing ? vNormal : -vNormal);
}

// Who is hidden shows as if cut out of paper, which lies in the shade and has a breath of a colour. All of it is alike, as nothing
// says which of its parts lie before others. Under it lies another one that is lighter and a line wider.
const vec3 PAPER = vec3(0.96, 0.92, 0.80);

vec4 Hidden(vec4 color)
{
    return vec4(mix(PAPER * vec3(0.56, 0.62, 0.86), color.rgb, color.a * 0.4), 1.0 - _HeroSeen);
}

vec4 HiddenEdge(vec4 color, float intensity)
{
    return vec4(mix(Hidden(color).rgb, PAPER, min(intensity * 0.1, 1.0)), 1.0 - _HeroSeen);
}
#endif
#endif

vertex
void main()
{
    Place(0.0);
#ifdef LIT_AT_CORNERS
    vLit = Seen(Body(vNormal, 1.0)).rgb;
    vShaded = Seen(Body(vNormal, 0.0)).rgb;
#endif
}

fragment
void main()
{
#ifdef LIT_AT_CORNERS
    oColor = vec4(mix(vShaded, vLit, SunReaches()), vColor.a);
#else
    oColor = Seen(Body(Normal()));
#endif
}
