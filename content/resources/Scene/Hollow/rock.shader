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
keyword SUNLESS
tag SunInAlpha true                     // 0 where the evening never gets
keyword OUTSIDE LEAVES                  // the camera stands outside of the hero's room; he has just left another
keyword EXACT                           // here a processor that draws finds the air at each pixel, too
property float _Bars 0                  // how much shade the bars in the arch throw, which stand while the hero fights
property float _Fades 0                 // 1 while what lies around all rooms shows through where the hero's room ends, and for copies of stones
property float _Cull 0
pass
  cull _Cull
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

// A processor that draws finds at the corners what hardly bends between them, which takes a tenth of a frame less.
#if defined PROCESSOR && defined OUTSIDE && !defined LEAVES && !defined EXACT && !defined STANDS
#define OWN_AT_CORNERS
varying float vOwn;                     // less than 0 or more than 1 where one of both is reached on the way to the next corner
#endif
#if defined SUNLESS && !defined HERO_POINT_LIGHT && !defined NEAR_LIGHTS && (!defined OUTSIDE || defined OWN_AT_CORNERS)
#define DIM
varying vec3 vFinished;                 // the whole colour: nothing else shines here
#endif

// The air of the hero's room: between which values of z it lies, how high it is, and half its width; all 0 while nobody is there.
// Then the one that he has just left, or before whose opening he stands, and how much of that is there.
uniform vec4 _HeroRoom, _LeftRoom;
uniform float _LeftShare;
uniform vec4 _Outside;                  // how far outside of each the camera stands; less than 0 within it

// The chamber is round, with this as its middle; the others go on along z, and the way up leads aside and has an ever higher vault.
const float CHAMBER = -4.0;
const vec2 UP = vec2(0.175, 0.15);

// Between which parts of the way from the camera to a place, and on beyond it, that leads through a room's air.
vec2 FindAir(vec3 spot, vec4 room)
{
    vec3 eye = _CameraPosition.xyz, way = spot - eye;
    if (room.y < CHAMBER)
    {
        eye.xy += UP * (eye.z - room.y);
        way.xy += UP * way.z;
    }
    float below = (room.z - eye.y) / way.y;
    vec2 air = way.y < 0.0 ? vec2(max(below, 0.0), 1000.0) : vec2(0.0, below);
    if (room.x < CHAMBER && room.y > CHAMBER)
    {
        vec2 from = vec2(eye.x, eye.z - CHAMBER);
        float square = dot(way.xz, way.xz), nearest = -dot(from, way.xz) / square;
        float within = sqrt(max(nearest * nearest - (dot(from, from) - room.w * room.w) / square, 0.0));
        return vec2(max(air.x, nearest - within), min(air.y, nearest + within));
    }
    vec2 a = (vec2(-room.w, room.x) - eye.xz) / way.xz, b = (vec2(room.w, room.y) - eye.xz) / way.xz;
    vec2 near = min(a, b), far = max(a, b);
    return vec2(max(air.x, max(near.x, near.y)), min(air.y, min(far.x, far.y)));
}

// Through how many metres of a room's air one sees a place. What has none before it stands outside, between the camera and the room
// or beside that.
float AirBefore(vec3 spot, vec4 room, vec2 air)
{
    return room.x == room.y ? 1000.0 : max(min(air.y, 1.0) - air.x, 0.0) * distance(spot, _CameraPosition.xyz);
}

float AirBefore(vec3 spot, vec4 room)
{
    return AirBefore(spot, room, FindAir(spot, room));
}

// Walls begin below it.
bool IsFloor()
{
    return vWorld.y < 0.001 && vNormal.y > 0.99;
}

// How far beside an opening one sees a place beyond it from a room; less than 0 where it shows through that, or isn't beyond it.
float Beside(vec4 opening, vec3 place, vec4 room)
{
    if ((place.z - opening.x) * (room.x + room.y - 2.0 * opening.x) > 0.0) return -1.0;
    return Past(opening, place, _CameraPosition.xyz - place) - opening.y;
}

float Beside(vec3 place, vec4 room)
{
    return max(Beside(_Arch, place, room), Beside(_Mouth, place, room));
}

// Whether a whole thing is seen there: of what stands in another room only what shows through the opening between.
bool IsSeen(vec3 place, vec4 room)
{
    vec2 air = FindAir(place, room);
    return AirBefore(place, room, air) > (air.y > 1.0 ? 0.0 : 4.5) && Beside(place, room) < 1.0;
}

float SeenPart(vec3 place)
{
#if defined(LEAVES)
    return IsSeen(place, _HeroRoom) ? 1.0 : IsSeen(place, _LeftRoom) ? _LeftShare : 0.0;
#elif defined(OUTSIDE)
    return float(IsSeen(place, _HeroRoom));
#else
    return 1.0;
#endif
}

// How much is left of each half of the arch in which the hero stands, towards smaller and greater x, and of the bars in it.
uniform vec4 _Arches;

#ifdef LEAVES
// The opening in which the hero stands.
vec4 Opening()
{
    return min(_HeroRoom.y, _LeftRoom.y) < 0.0 ? _Arch : _Mouth;
}

float ArchPart()
{
    float far = min(_HeroRoom.y, _LeftRoom.y), near = max(_HeroRoom.x, _LeftRoom.x);
    return max(far - vWorld.z, vWorld.z - near) > 3.0 ? 1.0 : vWorld.x < 0.0 ? _Arches.x : _Arches.y;
}

// How much of what lies beyond the opening shows through it from a room.
float Through(vec4 room)
{
    return Ramp(0.6, 0.2, Beside(Opening(), vWorld, room));
}
#endif

// How far a place on the floor lies beyond a room's air; the way up grows wider than that.
float Beyond(vec4 room)
{
    if (room.x < CHAMBER && room.y > CHAMBER) return length(vec2(vWorld.x, vWorld.z - CHAMBER)) - room.w - 1.5;
    float along = room.y < CHAMBER ? room.y - vWorld.z : 0.0;
    return max(abs(vWorld.x - UP.x * along) - clamp(0.3 * along, 0.0, 3.0) - room.w, max(room.x - vWorld.z, vWorld.z - room.y));
}

// How deep the way from a camera outside leads into a room's air, past the wall through which it comes, as a part of what it takes to
// see all light there. Along a wall it's a long way through the air, but nowhere a deep one.
float Deep(vec4 room, vec2 air)
{
    const float ALL = 1.6;
    vec2 eye = _CameraPosition.xz, way = vWorld.xz - eye;
    if (room.x < CHAMBER && room.y > CHAMBER)
    {
        eye.y -= CHAMBER;
        float outside = length(eye) - room.w;
        return outside < 0.0 ? 1.0 : (room.w - abs(eye.x * way.y - eye.y * way.x) / length(way)) / min(outside, ALL);
    }
    if (room.y < CHAMBER) eye.x += UP.x * (_CameraPosition.z - room.y);
    vec2 past = vec2(abs(eye.x) - room.w, max(room.x - eye.y, eye.y - room.y));
    vec2 deep = abs(way) * (min(air.y, 1.0) - air.x) / clamp(past, 0.01, ALL);
    return min(past.x > 0.0 ? deep.x : 1.0, past.y > 0.0 ? deep.y : 1.0);
}

// How much of a room's light and colours is here. The rest is as dark as the mountain, and where that is all, nothing is left but the
// mountain. From outside, a wall behind hardly any of the room's air would stand on edge before it, and what turns its other side
// here, too; farther away a bulge may do that. It goes on below 0 and above 1.
float OwnPart(vec4 room, float outside)
{
    if (room.x == room.y) return 1.0;
    vec2 air = FindAir(vWorld, room);
    vec3 toEye = _CameraPosition.xyz - vWorld;
    float before = (min(air.y, 1.0) - air.x) * length(toEye);
    bool isBack = dot(vNormal, toEye) < 0.0;
    vec2 least = isBack ? vec2(8.0, 10.0) : air.y > 1.0 ? vec2(0.7, 1.5) : vec2(2.0, 4.5);
    // It changes little while the camera goes through the wall.
    least = mix(vec2(0.1, 1.0), least, clamp(outside / 1.5, 0.0, 1.0));
    float own = min((before - least.x) / (least.y - least.x), Deep(room, air));
#ifdef LEAVES
    own = clamp(own, 0.0, 1.0) * Through(room);
#endif
    if (!IsFloor()) return own;
    // Beside the room the wall's foot ends it.
    return vWorld.z > room.x && vWorld.z < room.y ? 1.0 : max(own, 1.1 - 0.5 * Beyond(room));
}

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
bool IsBefore(vec4 sight, vec2 place)
{
    if (sight == vec4(0.0)) return false;
    vec2 way = sight.xy - sight.zw, at = FindPlace(place - sight.zw, way);
    // It is wide, as he is.
    if (at.x > 0.4 - clamp(1.8 - at.y, 0.0, 0.9) && at.x < length(way) + 1.2) return true;
    if (_FoePos.w == 0.0) return false;
    vec2 foe = FindPlace(place - _FoePos.xz, sight.xy - _FoePos.xz);
    return distance(place, sight.zw) < 5.0 || foe.y < 3.4 && foe.x > 0.0;
}

// It goes whole, with the signs on it, within a moment: while nobody moves, it is there or not.
float Solid(vec2 place)
{
    float before = _SightShare * float(IsBefore(_Sight0, place)) + (1.0 - _SightShare) * float(IsBefore(_Sight7, place));
    before += float(IsBefore(_Sight1, place)) + float(IsBefore(_Sight2, place)) + float(IsBefore(_Sight3, place));
    before += float(IsBefore(_Sight4, place)) + float(IsBefore(_Sight5, place)) + float(IsBefore(_Sight6, place));
    return 1.0 - before / 7.0;
}

// What `Own` needs of a placed vertex.
void TellOwn()
{
#ifdef OWN_AT_CORNERS
    vOwn = clamp(OwnPart(_HeroRoom, _Outside.x), -1.0, 2.0);
#endif
}

// Places a vertex, and gives the place by which it is seen or not: its own, but of single stones, which go whole, theirs.
vec3 Stand()
{
    Place(0.0);
    vSolid = 1.0;
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec3 place = vec3(matrix[0].w, 1.0, matrix[2].w);
    if (place.x == 0.0) return vWorld;
    vSolid = min(Solid(place.xz), SeenPart(place));
    return place;
}

// A stone is drawn among the rock or, while it fades, by its copy over whoever stands behind it.
void TakeTurn()
{
    if (_Fades == 0.0 ? vSolid < 1.0 : vSolid == 0.0 || vSolid == 1.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);     // beside the picture
}
#else
// How much of what the hero sees is here; 0 where nothing is drawn.
float Own()
{
#if defined(STANDS)
    return vSolid;
#elif defined(LEAVES) && defined(OUTSIDE)
    float own = clamp(OwnPart(_HeroRoom, _Outside.x), 0.0, 1.0), left = clamp(OwnPart(_LeftRoom, _Outside.y), 0.0, 1.0);
    if (IsFloor())
    {
        // In the opening between both, too, but not below the wall beside it, where one room is bright and the other dark.
        vec4 opening = Opening();
        float beside = abs(vWorld.x) - opening.y, from = abs(vWorld.z - opening.x);
        left = max(left, Ramp(1.0, 0.0, beside) * Ramp(4.0, 3.0, from));
        return max(own, left * _LeftShare) * (1.0 - _LeftShare * Ramp(-0.2, 0.5, beside) * Ramp(2.0, 0.5, from));
    }
    float part = own > 0.0 ? 1.0 : left > 0.0 ? _LeftShare : 0.0;
    return IsFaded(min(part, ArchPart())) ? 0.0 : max(own, left);
#elif defined(LEAVES)
    return float(IsFloor() || !IsFaded(ArchPart()));
#elif defined(OWN_AT_CORNERS)
    return clamp(vOwn, 0.0, 1.0);
#elif defined(OUTSIDE)
    return clamp(OwnPart(_HeroRoom, _Outside.x), 0.0, 1.0);
#else
    return 1.0;
#endif
}
#endif

vertex
void main()
{
    Stand();
#ifdef STANDS
    TakeTurn();
#elif defined(OUTSIDE) && !defined(LEAVES) && !defined(OWN_AT_CORNERS)
    vec2 air = FindAir(vWorld, _HeroRoom);
    Leave(!IsFloor() && air.x > 1.0 && air.y > air.x);
#endif
    float behind = clamp((_Arch.x - vWorld.z) / 14.0, 0.0, 1.0), away = distance(vWorld, _CameraPosition.xyz);
    vec3 beyond = mix(_Evening.rgb, _Dusk.rgb, min(length(vWorld.xy - _Gate.xy) / _Gate.z, 1.0));
    // Whoever stands in it sees what is near him as it is.
    float haze = 0.8 * behind * clamp((away - 6.0) / 18.0, 0.0, 1.0);
    vAir = vec4(mix(_FogColor.rgb, beyond, behind), max(FogAmount(vWorld), haze));
    vec3 toSun = _LightPosition[0].xyz / _LightPosition[0].z, arch = vWorld + toSun * (_Arch.x - vWorld.z);
    vSunward = vec4(arch.x, arch.y - _Arch.z, vWorld.x + toSun.x * (_Mouth.x - vWorld.z), 0.5 / (0.03 + 0.007 * max(vWorld.z - _Arch.x, 0.0)));

    vec3 normal = dot(vNormal, _CameraPosition.xyz - vWorld) < 0.0 ? -vNormal : vNormal;
    float facing = dot(normal, _Suns[0].xyz);
    vSkyLight = SkyLight(normal);
    vSunLight = _Suns[1].rgb * LightSteps(facing);
    vGlow = _Evening.rgb * (0.5 * max(normal.y, 0.0));
    // There it would strike only the edges of what bulges, as bright lines on the wall.
    vStruck = normal.y < 0.5 ? Ramp(0.05, 0.4, facing) : 1.0;
    vBefore = dot(normal, _HeroLightPos.xyz - vWorld);
    TellOwn();
#ifdef OWN_AT_CORNERS
    Leave(vOwn <= 0.0);
#endif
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
    return vWorld.z < _Arch.x ? vStruck : vWorld.z < _Mouth.x ? through : through * hall;
}

void main()
{
    float own = Own();
    if (own == 0.0) discard;
#ifdef DIM
    vec3 color = vFinished;
#else
    vec3 light = vSkyLight + NearLights(vWorld, gl_FrontFacing ? vNormal : -vNormal);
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
    oColor = vec4(color, own);
}
