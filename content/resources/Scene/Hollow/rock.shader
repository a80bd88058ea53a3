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
keyword OUTSIDE LEAVES                  // the camera stands outside of the hero's room; he has just left another
property float _Bars 0                  // how much shade the bars in the arch throw, which stand while the hero fights
pass
  cull off

shared
varying float vSolid;
varying vec4 vAir;                      // between the camera and here, and how much of it
// Where the way from here to the sun leads through the arch, from its middle and from where it becomes round, and through the
// opening to the hall, from its middle. Then how sharp the bars' shades are.
varying vec4 vSunward;

// The hero's room: between which values of z it lies, its middle, and half its width.
// Then the one that he has just left, or before whose opening he stands, and how much of that is there.
uniform vec4 _HeroRoom, _LeftRoom;
uniform float _LeftShare;

// What is higher than this may belong to a vault.
const float VAULT = 6.0;

// From a room's middle: to somewhere, and to the camera. The chamber is round; the others go on along z, and the way up leads
// aside and grows wider.
void Aim(vec4 room, vec3 to, out vec2 here, out vec2 from)
{
    const float CHAMBER = -4.0;
    vec2 middle = vec2(room.z, CHAMBER);
    here = to.xz - middle;
    from = _CameraPosition.xz - middle;
    if (room.x > CHAMBER || room.y < CHAMBER) here.y = from.y = 0.0;
    if (room.y > CHAMBER) return;
    vec2 along = max(room.y - vec2(to.z, _CameraPosition.z), 0.0);
    vec2 beside = (vec2(here.x, from.x) - 0.175 * along) / (1.0 + min(0.04 * along, 0.3));
    here.x = beside.x;
    from.x = beside.y;
}

// Whether a place is in a room, or seen from there through the opening at its end. A camera that stands outside looks past all that
// is before the room, its own wall too. More is how many metres beyond what is seen still count.
bool IsSeenFrom(vec3 spot, vec4 room, float more)
{
    const float WALL = 3.0;
    vec3 eye = _CameraPosition.xyz;
    if (spot.y < 0.01 && (spot.z > _Arch.x || room.y < _Arch.x) || room.x == room.y) return true;
    if (spot.z > room.x && spot.z < room.y)
    {
        vec2 here, from;
        Aim(room, spot, here, from);
        // Walls are rough: all that stands in one direction goes together.
        float away = length(here);
        return away < room.w + more || dot(here, from) < (room.w + more) * away;
    }
    bool isFar = spot.z < room.x;
    float end = isFar ? room.x : room.y;
    bool isNear = abs(spot.z - end) < WALL + more;
    // From beside the opening one sees its other side; from above only while the hero stands in it.
    if (isFar == eye.z < end)
        return isNear && abs(eye.z - end) < 2.4 && (eye.y < VAULT || _LeftShare > 0.0) && spot.x * sign(eye.x) < more;
    if (isNear) return true;
    return Past(end < 0.0 ? _Arch : _Mouth, spot, eye - spot) < (end < 0.0 ? _Arch.y : _Mouth.y) + 0.3 + more;
}

// How much of a place is seen from there.
float SeenPart(vec3 spot)
{
#if defined(LEAVES)
    return IsSeenFrom(spot, _HeroRoom, 0.0) ? 1.0 : IsSeenFrom(spot, _LeftRoom, 0.0) ? _LeftShare : 0.0;
#elif defined(OUTSIDE)
    return float(IsSeenFrom(spot, _HeroRoom, 0.0));
#else
    return 1.0;
#endif
}

#ifdef VERTEX
uniform vec4 _Sight0, _Sight1, _Sight2, _Sight3;    // where camera and hero stand, and stood a moment ago; 0 while nobody is there
uniform vec4 _FoePos;                               // w is 0 while there is none

// Of a triangle whose corners have all gone nothing is left to draw, where the graphics card can leave it out.
void Leave(bool hasGone)
{
#ifdef GL_ARB_cull_distance
    gl_CullDistance[0] = hasGone ? -1.0 : 1.0;
#endif
}

// Whether a stone stands before the hero or his foe, or so near that it hides the ground where they fight.
bool IsBefore(vec4 sight, vec2 place)
{
    if (sight == vec4(0.0)) return false;
    vec2 hero = sight.zw, way = sight.xy - hero;
    float before = dot(place - hero, normalize(way)), beside = length(place - hero - normalize(way) * before);
    // It is wide, as he is.
    if (before > 0.4 - clamp(1.8 - beside, 0.0, 0.9) && before < length(way) + 1.2) return true;
    if (_FoePos.w == 0.0) return false;
    way = sight.xy - _FoePos.xz;
    before = dot(place - _FoePos.xz, normalize(way));
    beside = length(place - _FoePos.xz - normalize(way) * before);
    return distance(place, hero) < 5.0 || beside < 3.4 && before > 0.0;
}

// It goes whole, with the signs on it, within a moment: while nobody moves, it is there or not.
float Solid(vec2 place)
{
    return 1.0 - 0.25 * (float(IsBefore(_Sight0, place)) + float(IsBefore(_Sight1, place)) + float(IsBefore(_Sight2, place)) + float(IsBefore(_Sight3, place)));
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
#else
// Of the rooms that the hero sees, the one in which this is.
vec4 OwnRoom()
{
#ifdef LEAVES
    if (vWorld.z > _LeftRoom.x && vWorld.z < _LeftRoom.y) return _LeftRoom;
#endif
    return _HeroRoom;
}

// Whether it hangs between a camera above and what lies below a room's vault. What is near the camera is never a wall behind that.
bool IsAbove(vec4 room)
{
    // Over the stairs it is higher.
    float vault = room.y < 0.0 ? VAULT + 4.0 : VAULT;
    vec3 way = vWorld - _CameraPosition.xyz;
    if (vWorld.y < vault || way.y > 0.0 || vWorld.z < room.x || vWorld.z > room.y) return false;
    vec3 below = vWorld + way * ((vWorld.y - vault) / -way.y);
    vec2 here, from;
    Aim(room, below, here, from);
    float more = max(7.0 - length(way), -1.0);
    return below.z > room.x - more && below.z < room.y + more && length(here) < room.w + more;
}

uniform vec4 _Sight0;

// How much is left of the arch in whose opening the hero stands: not the half that is before him, nor the wall beside it, and from
// high above only what the rest stands on.
float ArchPart()
{
    float far = min(_HeroRoom.y, _LeftRoom.y), near = max(_HeroRoom.x, _LeftRoom.x);
    float beyond = max(far - vWorld.z, vWorld.z - near);
    if (vWorld.y < 0.01 || beyond > 3.0) return 1.0;
    vec4 opening = vWorld.z < 0.0 ? _Arch : _Mouth;
    // Where the way from him to the camera leaves the opening.
    vec2 hero = _Sight0.zw, way = _Sight0.xy - hero;
    float beside = hero.x + way.x * clamp(((way.y > 0.0 ? near : far) - hero.y) / way.y, 0.0, 1.0);
    float part = vWorld.x * beside > 0.0 ? Ramp(opening.y - 0.7, opening.y - 0.9, abs(beside)) : 1.0;
    vec3 eye = _CameraPosition.xyz - vec3(0.0, opening.z + opening.y, opening.x);
    return beyond > 0.2 || vWorld.y < opening.z + 0.02 ? part : min(part, Ramp(0.55, 0.45, eye.y / length(eye.xz)));
}

// By the place by which it is seen or not.
bool IsHidden(vec3 spot)
{
#ifdef STANDS
    return IsLeftOut(vSolid);
#elif defined(OUTSIDE) || defined(LEAVES)
    // Of a wall that is seen from its inside, what bulges shows its other side, too, or there would be holes.
    vec2 here, from;
    vec4 room = OwnRoom();
    Aim(room, vWorld, here, from);
    float away = length(here);
    bool isHidden = !gl_FrontFacing && (vWorld.y > VAULT || dot(here, from) > away * (away - 0.5)) || IsAbove(room);
#ifdef LEAVES
    return isHidden || IsLeftOut(min(SeenPart(spot), ArchPart()));
#else
    return isHidden || SeenPart(spot) == 0.0;
#endif
#else
    return false;
#endif
}
#endif

vertex
void main()
{
    Stand();
#ifdef STANDS
    Leave(vSolid == 0.0);
#elif defined(OUTSIDE) && !defined(LEAVES)
    Leave(!IsSeenFrom(vWorld, _HeroRoom, 0.5));
#endif
    float behind = clamp((_Arch.x - vWorld.z) / 14.0, 0.0, 1.0), away = distance(vWorld, _CameraPosition.xyz);
    vec3 beyond = mix(_Evening.rgb, _Dusk.rgb, min(length(vWorld.xy - _Gate.xy) / _Gate.z, 1.0));
    // Whoever stands in it sees what is near him as it is.
    float haze = 0.8 * behind * clamp((away - 6.0) / 18.0, 0.0, 1.0);
    vAir = vec4(mix(_FogColor.rgb, beyond, behind), max(FogAmount(vWorld), haze));
    vec3 toSun = _LightPosition[0].xyz / _LightPosition[0].z, arch = vWorld + toSun * (_Arch.x - vWorld.z);
    vSunward = vec4(arch.x, arch.y - _Arch.z, vWorld.x + toSun.x * (_Mouth.x - vWorld.z), 0.5 / (0.03 + 0.007 * max(vWorld.z - _Arch.x, 0.0)));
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
    return vWorld.z < _Arch.x ? 1.0 : vWorld.z < _Mouth.x ? through : through * hall;
}

void main()
{
    if (IsHidden(vWorld)) discard;
    vec3 normal = Unit(gl_FrontFacing ? vNormal : -vNormal);
    float evening = Evening();
    // Beyond the arch it would strike only the edges of what bulges, as bright lines on the wall.
    if (vWorld.z < _Arch.x && normal.y < 0.5) evening *= Ramp(0.05, 0.4, dot(normal, _Suns[0].xyz));
    vec3 light = GatherLight(vWorld, normal, evening);
    // The floor before the arch is bright with it.
    light += _Evening.rgb * (0.5 * evening * max(normal.y, 0.0) * Ramp(8.0, -20.0, vWorld.z));
#ifdef HERO_POINT_LIGHT
    // The rock around gives some of it back, so that no facet beside a bright one stays dark.
    light += HeroLight(normal, -1.0, 0.9);
#endif
    float air = vAir.a;
#if defined(OUTSIDE) && !defined(STANDS)
    // Where the wall ends before a camera outside, and on the floor behind it, it is as dark as the mountain there, and lies in the
    // same air.
    vec2 here, from;
    vec4 room = OwnRoom();
    Aim(room, vWorld, here, from);
    float away = length(here), own = 1.0;
    if (vWorld.y > 0.01) own = away < room.w ? 1.0 : Ramp(0.3, here.y == 0.0 ? 1.5 : 3.5, room.w - dot(here, from) / away);
    else
    {
        // Below the wall beside an opening, too.
        vec4 opening = vWorld.z < 0.0 ? _Arch : _Mouth;
        own -= Ramp(opening.y - 0.2, opening.y + 0.3, abs(vWorld.x)) * Ramp(1.7, 0.5, abs(vWorld.z - opening.x));
        if (vWorld.z > room.x && vWorld.z < room.y) own = min(own, Ramp(room.w + 3.0, room.w + 1.0, away));
    }
    light = mix(_Ambient.rgb, light, own);
    air = mix(0.2, air, own);
#endif
    oColor = vec4(mix(Soften(vColor.rgb * light), vAir.rgb, air), 1.0);
}
