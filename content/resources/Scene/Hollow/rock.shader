// The hollow's rock. The evening comes in through the arch, throws its shape through the chamber and warms the air beyond; the
// hero's lantern lights what is near him.
shader "Kestrun/Scene/Rock"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property color _Evening F4E2CC          // the air beyond the arch, where the evening's gate stands
property color _Dusk 6C7590             // and away from it
property vector _Gate 3.4 3 11 0        // where that is, and how far its light reaches
property vector _Arch -20 6.3 3.3 0     // where it stands, half its width, and the height of its round part
property vector _Mouth 12 4.2 3.4 0      // the same of the opening to the hall
keyword STANDS                          // single stones, which go when they stand before the hero
keyword COMES                           // a part of wall or vault that comes or goes
keyword SUNLESS
tag SunInAlpha true                     // 0 where the evening never gets
property float _Bars 0                  // how much shade the bars in the arch throw, which stand while the hero fights
property float _Left 1                  // how much of such a part is there
property float _Fades 0                 // 1 for copies of stones
pass
  cull back
  blend _Fades

shared
#include "look"
varying float vSolid;
varying vec4 vAir;                      // between the camera and here, and how much of it
// Where the way from here to the sun leads through the arch, from its middle and from where it becomes round, and through the
// opening to the hall, from its middle. Then how sharp the bars' shades are.
varying vec4 vSunward;

// Each triangle looks one way. So these are the same all over it: the light of the sky and of the evening's sun, what lies in the
// air before the arch, how much of both strikes it beyond that, and how far before it the hero's lantern hangs.
flat varying vec3 vSkyLight, vSunLight, vGlow;
flat varying float vStruck, vBefore;

#if defined SUNLESS && !defined HERO_POINT_LIGHT && !defined NEAR_LIGHTS
#define DIM
varying vec3 vFinished;                 // the whole colour: nothing else shines here
#endif

#ifdef VERTEX
uniform vec4 _FoePos;                               // w is 0 while there is none
// Where camera and hero stand, and stood some moments ago; 0 while nobody is there.
uniform vec4 _Sight0, _Sight1, _Sight2, _Sight3, _Sight4, _Sight5, _Sight6, _Sight7;
uniform float _SightShare;                          // how much of the way to the next such moment has gone by

// Of a triangle whose corners have all gone nothing is left to draw, where the graphics card can leave it out.
void Leave(bool hasGone)
{
#ifdef GL_ARB_cull_distance
    gl_CullDistance[0] = hasGone ? -1.0 : 1.0;
#endif
}

// How far a place lies before somebody who is seen from there, and how far beside that way.
vec2 FindPlace(vec2 place, vec2 way)
{
    way = normalize(way);
    return vec2(dot(place, way), abs(place.x * way.y - place.y * way.x));
}

// Whether a stone stands before the hero or his foe, or so near that it hides the ground where they fight.
bool IsBefore(vec4 sight, vec2 place, vec2 front)
{
    if (sight == vec4(0.0)) return false;
    // With the wall behind it, through which one looks in.
    if (dot(sight.xy - place, front) < -2.0) return true;
    vec2 way = sight.xy - sight.zw, at = FindPlace(place - sight.zw, way);
    // It is wide, as he is.
    if (at.x > 0.4 - clamp(1.8 - at.y, 0.0, 0.9) && at.x < length(way) + 1.2) return true;
    if (_FoePos.w == 0.0) return false;
    vec2 foe = FindPlace(place - _FoePos.xz, sight.xy - _FoePos.xz);
    return distance(place, sight.zw) < 5.0 || foe.y < 3.4 && foe.x > 0.0;
}

// It goes whole, with the signs on it, within a moment: while nobody moves, it is there or not.
float Solid(vec2 place, vec2 front)
{
    float before = _SightShare * float(IsBefore(_Sight0, place, front)) + (1.0 - _SightShare) * float(IsBefore(_Sight7, place, front));
    before += float(IsBefore(_Sight1, place, front)) + float(IsBefore(_Sight2, place, front)) + float(IsBefore(_Sight3, place, front));
    before += float(IsBefore(_Sight4, place, front)) + float(IsBefore(_Sight5, place, front)) + float(IsBefore(_Sight6, place, front));
    return 1.0 - before / 7.0;
}

// Places a vertex. Single stones go whole.
void Stand()
{
    Place(0.0);
    vSolid = 1.0;
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    if (matrix[0].w != 0.0) vSolid = Solid(vec2(matrix[0].w, matrix[2].w), normalize(vec2(matrix[0].z, matrix[2].z)));
}

// A stone is drawn among the rock or, while it fades, by its copy over whoever stands behind it.
void TakeTurn()
{
    if (_Fades == 0.0 ? vSolid < 1.0 : vSolid == 0.0 || vSolid == 1.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);     // beside the picture
}
#endif

vertex
void main()
{
#ifdef STANDS
    Stand();
    TakeTurn();
#else
    Place(0.0);
#endif
    float behind = clamp((_Arch.x - vWorld.z) / 14.0, 0.0, 1.0), away = distance(vWorld, _CameraPosition.xyz);
    vec3 beyond = mix(_Evening.rgb, _Dusk.rgb, min(length(vWorld.xy - _Gate.xy) / _Gate.z, 1.0));
    // Whoever stands in it sees what is near him as it is.
    float haze = 0.8 * behind * clamp((away - 6.0) / 18.0, 0.0, 1.0);
    vAir = vec4(mix(_FogColor.rgb, beyond, behind), max(FogAmount(vWorld), haze));
    vec3 toSun = _LightPosition[0].xyz / _LightPosition[0].z, arch = vWorld + toSun * (_Arch.x - vWorld.z);
    vSunward = vec4(arch.x, arch.y - _Arch.z, vWorld.x + toSun.x * (_Mouth.x - vWorld.z), 0.5 / (0.03 + 0.007 * max(vWorld.z - _Arch.x, 0.0)));

    float facing = dot(vNormal, _Suns[0].xyz);
    vSkyLight = SkyLight(vNormal);
    vSunLight = _Suns[1].rgb * LightSteps(facing);
    vGlow = _Evening.rgb * (0.5 * max(vNormal.y, 0.0));
    // There it would strike only the edges of what bulges, as bright lines on the wall.
    vStruck = vNormal.y < 0.5 ? Ramp(0.05, 0.4, facing) : 1.0;
    vBefore = dot(vNormal, _HeroLightPos.xyz - vWorld);
#ifdef DIM
    vFinished = mix(vColor.rgb * vSkyLight, vAir.rgb, vAir.a);
#endif
}

fragment
// How much of the sun gets past the arch, the bars in it, and the opening to the hall. Their shades grow softer on their way.
float Evening()
{
    const float GAP = 0.95, THICK = 0.11;
    float gap = abs(fract(vSunward.x * (1.0 / GAP) + 0.5) - 0.5) * GAP;
    float through = clamp(_Arch.y + 0.5 - length(vec2(vSunward.x, max(vSunward.y, 0.0))), 0.0, 1.0);
    through *= 1.0 - 0.8 * _Bars * clamp(0.5 + (THICK - gap) * vSunward.w, 0.0, 1.0);
    float hall = clamp((_Mouth.y + 0.2 - abs(vSunward.z)) * 2.5, 0.0, 1.0);
    // The chamber's wall bulges past its middle.
    return vWorld.z < _Arch.x ? vStruck : vWorld.z < _Mouth.x + 0.8 ? through : through * hall;
}

// Spread evenly over the picture's pixels: what fades may stand before something else that does.
float Grain()
{
    return fract(52.98 * fract(dot(floor(gl_FragCoord.xy), vec2(0.06711, 0.005837))));
}

void main()
{
#ifdef COMES
    if (Grain() > _Left) discard;
#endif
#ifdef DIM
    vec3 color = vFinished;
#else
    vec3 light = vSkyLight + NearLights(vWorld, vNormal);
#ifndef SUNLESS
    float evening = Evening();
    light += vSunLight * min(SunReaches(), evening);
    // The floor before the arch is bright with it.
    light += vGlow * (evening * Ramp(8.0, -20.0, vWorld.z));
#endif
#ifdef HERO_POINT_LIGHT
    // The rock around gives some of it back, so that no facet beside a bright one stays dark.
    light += HeroLight(vBefore, -1.0, 0.9);
#endif
    vec3 color = mix(Soften(vColor.rgb * light), vAir.rgb, vAir.a);
#endif
#ifdef STANDS
    oColor = vec4(color, vSolid);
#else
    oColor = vec4(color, 1.0);
#endif
}
