// The hollow's rock. The evening comes in through the arch, throws its shape through the chamber and warms the air beyond; the
// hero's lantern lights what is near him.
shader "Kestrun/Scene/Rock"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property color _Evening F4E2CC          // the air beyond the arch, where the evening's gate stands
property color _Dusk 6C7590             // and away from it
property vector _Gate 3.4 3 11 0        // where that is, and how far its light reaches
property vector _Arch -20 6.3 3.3 0     // where it stands, half its width, and the height of its round part
property float _Mouth 11                // where the tunnel ends
property float _Bars 0                  // how much shade the bars in the arch throw, which stand while the hero fights
pass

shared
varying float vSolid;
#ifdef VERTEX
#ifdef HERO_POINT_LIGHT
uniform vec4 _HeroLightPos;
#endif

// What stands between the camera and the hero goes whole, with the signs on it. Rock that has no place of its own stays.
void Stand()
{
    Place(0.0);
    vSolid = 1.0;
#ifdef HERO_POINT_LIGHT
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec2 hero = _HeroLightPos.xz, place = vec2(matrix[0].w, matrix[2].w), way = _CameraPosition.xz - hero;
    float before = dot(place - hero, normalize(way));
    // Who stands in an arch is seen from its sides too.
    if (place.x == 0.0)
        before += clamp(3.0 - abs(place.y - hero.y), 0.0, 1.0) * abs(normalize(way).x);
    if (place != vec2(0.0))
        vSolid = clamp(max(0.4 - before, before - length(way)), 0.0, 1.0);
    // While he fights the stones beside him hide neither his foe nor the ground.
    if (place.x != 0.0)
        vSolid *= mix(1.0, clamp(distance(place, hero) - 5.0, 0.0, 1.0), _Bars);
#endif
}
#endif

vertex
void main()
{
    Stand();
}

fragment
// How far from the arch's middle a way leads past it: within its opening as long as that is less than half its width.
float PastArch(vec3 way)
{
    vec3 past = vWorld + way * ((_Arch.x - vWorld.z) / way.z);
    return length(vec2(past.x, max(past.y - _Arch.z, 0.0)));
}

// How much of the sun gets past the arch, and past the bars in it. Their shades grow softer on their way.
float Evening()
{
    const float GAP = 0.95, THICK = 0.11;
    vec3 toSun = _Suns[0].xyz;
    float soft = 0.03 + 0.007 * (vWorld.z - _Arch.x), x = vWorld.x + toSun.x * ((_Arch.x - vWorld.z) / toSun.z);
    float gap = abs(fract(x / GAP + 0.5) - 0.5) * GAP;
    float through = Ramp(_Arch.y + 0.5, _Arch.y - 0.5, PastArch(toSun)) * (1.0 - 0.8 * _Bars * Ramp(THICK + soft, THICK - soft, gap));
    return vWorld.z < _Arch.x ? 1.0 : through;
}

void main()
{
    if (IsLeftOut(vSolid)) discard;
    vec3 normal = normalize(vNormal);
#ifdef HERO_POINT_LIGHT
    // Neither the ways out of the chamber hide him who is in it, nor the gate's stones him who stands before them.
    vec3 eye = _CameraPosition.xyz, hero = _HeroLightPos.xyz;
    float solid = Ramp(_Mouth - 2.5, _Mouth - 0.5, hero.z) * Ramp(_Mouth + 23.0, _Mouth + 21.0, hero.z);
    bool isWay = (vWorld.z > _Mouth || vWorld.z < _Arch.x) && vWorld.y > 0.1;
    if (isWay && distance(vWorld, eye) < distance(hero, eye) - 1.5 && IsLeftOut(solid)) discard;
    // Through the chamber's wall one sees him, but not on through it what lies beyond.
    if (vWorld.z < _Arch.x - 1.0 && min(eye.z, hero.z) > _Arch.x && PastArch(eye - vWorld) > _Arch.y + 1.5) discard;
#endif
    float evening = Evening();
    vec3 light = GatherLight(vWorld, normal, evening);
    // The floor before the arch is bright with it.
    light += _Evening.rgb * (0.5 * evening * max(normal.y, 0.0) * Ramp(8.0, _Arch.x, vWorld.z));
#ifdef HERO_POINT_LIGHT
    light += HeroLight(normal);
#endif
    float behind = Ramp(_Arch.x, _Arch.x - 14.0, vWorld.z);
    vec3 beyond = mix(_Evening.rgb, _Dusk.rgb, Ramp(0.0, _Gate.z, length(vWorld.xy - _Gate.xy)));
    vec3 air = mix(_FogColor.rgb, beyond, behind);
    oColor = vec4(mix(Soften(vColor.rgb * light), air, max(FogAmount(vWorld), 0.8 * behind)), 1.0);
}
