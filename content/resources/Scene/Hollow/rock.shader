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
varying vec3 vSpot;                     // by which it is seen or not: its own place, but of single stones, which go whole, theirs
varying vec4 vAir;                      // between the camera and here, and how much of it

// The hero's room: between which values of z it lies, its middle, and half its width.
// Then the room that he has just left, and how much of that is still there.
uniform vec4 _HeroRoom, _LeftRoom;
uniform float _LeftShare;

// From a room's middle: to somewhere, and to the camera. The chamber is round; the others go on along z.
void Aim(vec4 room, vec3 to, out vec2 here, out vec2 from)
{
    const float CHAMBER = -4.0;
    vec2 middle = vec2(room.z, CHAMBER);
    here = to.xz - middle;
    from = _CameraPosition.xz - middle;
    if (room.x > CHAMBER || room.y < CHAMBER) here.y = from.y = 0.0;
}

// Whether this is in a room, or seen from there through the opening at its end. A camera that stands outside looks past all that
// is before the room, its own wall too.
bool IsSeenFrom(vec4 room)
{
    const float WALL = 3.0;
    vec3 eye = _CameraPosition.xyz;
    if (vSpot.y < 0.01 && (vSpot.z > _Arch.x || room.y < _Arch.x) || room.x == room.y) return true;
    if (vSpot.z > room.x && vSpot.z < room.y)
    {
        vec2 here, from;
        Aim(room, vSpot, here, from);
        // Walls are rough: all that stands in one direction goes together.
        float away = length(here);
        return away < room.w || dot(here / away, from) < room.w;
    }
    bool isFar = vSpot.z < room.x;
    float end = isFar ? room.x : room.y;
    if (isFar == eye.z < end) return false;
    return abs(vSpot.z - end) < WALL || Past(end < 0.0 ? _Arch : _Mouth, vSpot, eye - vSpot) < (end < 0.0 ? _Arch.y : _Mouth.y) + 0.3;
}

#ifdef VERTEX
#ifdef HERO_POINT_LIGHT
uniform vec4 _HeroPos;
uniform vec4 _FoePos;       // w is 0 while there is none
#endif

// A stone between the camera and the hero goes whole, with the signs on it, and so does one before his foe.
void Stand()
{
    Place(0.0);
    vSolid = 1.0;
    vSpot = vWorld;
#ifdef HERO_POINT_LIGHT
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec2 hero = _HeroPos.xz, place = vec2(matrix[0].w, matrix[2].w), way = _CameraPosition.xz - hero;
    if (place.x == 0.0) return;
    vSpot = vec3(place.x, 1.0, place.y);
    float before = dot(place - hero, normalize(way)), beside = length(place - hero - normalize(way) * before);
    // It is wide, as he is.
    vSolid = clamp(max(0.4 - clamp(1.8 - beside, 0.0, 0.9) - before, before - length(way) - 1.2) * 8.0, 0.0, 1.0);
    if (_FoePos.w == 0.0) return;
    // Nor does one beside him hide the ground where he fights.
    vSolid *= clamp((distance(place, hero) - 5.0) * 8.0, 0.0, 1.0);
    way = _CameraPosition.xz - _FoePos.xz;
    before = dot(place - _FoePos.xz, normalize(way));
    beside = length(place - _FoePos.xz - normalize(way) * before);
    vSolid *= clamp(max(beside - 3.4, -before) * 8.0, 0.0, 1.0);
#endif
}
#else
bool IsHidden()
{
    bool isHidden = false;
#if !defined(STANDS) && (defined(OUTSIDE) || defined(LEAVES))
    // Of a wall that is seen from its inside, what bulges shows its other side, too, or there would be holes.
    vec2 here, from;
    Aim(_HeroRoom, vWorld, here, from);
    isHidden = !gl_FrontFacing && (vWorld.y > 6.0 || dot(normalize(here), from - here) > -0.5);
#endif
#ifdef LEAVES
    return isHidden || IsLeftOut(min(vSolid, mix(float(IsSeenFrom(_HeroRoom)), float(IsSeenFrom(_LeftRoom)), _LeftShare)));
#else
#ifdef OUTSIDE
    isHidden = isHidden || !IsSeenFrom(_HeroRoom);
#endif
#ifdef STANDS
    isHidden = isHidden || IsLeftOut(vSolid);
#endif
    return isHidden;
#endif
}
#endif

vertex
void main()
{
    Stand();
    float behind = clamp((_Arch.x - vWorld.z) / 14.0, 0.0, 1.0), away = distance(vWorld, _CameraPosition.xyz);
    vec3 beyond = mix(_Evening.rgb, _Dusk.rgb, min(length(vWorld.xy - _Gate.xy) / _Gate.z, 1.0));
    // Whoever stands in it sees what is near him as it is.
    float haze = 0.8 * behind * clamp((away - 6.0) / 18.0, 0.0, 1.0);
    vAir = vec4(mix(_FogColor.rgb, beyond, behind), max(FogAmount(vWorld), haze));
}

fragment
// How much of the sun gets past the arch, the bars in it, and the opening to the hall. Their shades grow softer on their way.
float Evening()
{
    const float GAP = 0.95, THICK = 0.11;
    vec3 toSun = _Suns[0].xyz;
    if (vWorld.z < _Arch.x) return 1.0;
    float soft = 0.03 + 0.007 * (vWorld.z - _Arch.x), x = vWorld.x + toSun.x * ((_Arch.x - vWorld.z) / toSun.z);
    float gap = abs(fract(x / GAP + 0.5) - 0.5) * GAP;
    float through = Ramp(_Arch.y + 0.5, _Arch.y - 0.5, Past(_Arch, vWorld, toSun)) * (1.0 - 0.8 * _Bars * Ramp(THICK + soft, THICK - soft, gap));
    float beside = abs(vWorld.x + toSun.x / toSun.z * (_Mouth.x - vWorld.z));
    return vWorld.z < _Mouth.x ? through : through * Ramp(_Mouth.y + 0.2, _Mouth.y - 0.2, beside);
}

void main()
{
    if (IsHidden()) discard;
    vec3 normal = Unit(gl_FrontFacing ? vNormal : -vNormal);
    float evening = Evening();
    // Beyond the arch it would strike only the edges of what bulges, as bright lines on the wall.
    if (vWorld.z < _Arch.x && normal.y < 0.5) evening *= Ramp(0.05, 0.4, dot(normal, _Suns[0].xyz));
    vec3 light = GatherLight(vWorld, normal, evening);
    // The floor before the arch is bright with it.
    light += _Evening.rgb * (0.5 * evening * max(normal.y, 0.0) * Ramp(8.0, _Arch.x, vWorld.z));
#ifdef HERO_POINT_LIGHT
    // The rock around gives some of it back, so that no facet beside a bright one stays dark.
    light += HeroLight(normal, -1.0, 0.9);
#endif
#if defined(OUTSIDE) && !defined(STANDS)
    // Where the wall ends before a camera outside, it is as dark as the mountain behind it.
    vec2 here, from;
    Aim(_HeroRoom, vWorld, here, from);
    float away = length(here);
    if (away > _HeroRoom.w && vWorld.y > 0.01) light = mix(_Ambient.rgb, light, Ramp(0.3, 3.5, _HeroRoom.w - dot(here / away, from)));
#endif
    oColor = vec4(mix(Soften(vColor.rgb * light), vAir.rgb, vAir.a), 1.0);
}
