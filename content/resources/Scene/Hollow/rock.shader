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
property float _Bars 0                  // how much shade the bars in the arch throw
property float _Dither 1                // how solid it is where it stands before the hero
keyword DITHER
pass

fragment
// How much of the sun gets past the arch, and past the bars in it. Their shades grow softer on their way.
float Evening()
{
    const float GAP = 0.95, THICK = 0.11;
    vec3 toSun = _Suns[0].xyz;
    vec3 past = vWorld + toSun * ((_Arch.x - vWorld.z) / toSun.z);
    float away = length(vec2(past.x, max(past.y - _Arch.z, 0.0))), soft = 0.03 + 0.007 * (vWorld.z - _Arch.x);
    float gap = abs(fract(past.x / GAP + 0.5) - 0.5) * GAP;
    float through = Ramp(_Arch.y + 0.5, _Arch.y - 0.5, away) * (1.0 - 0.8 * _Bars * Ramp(THICK + soft, THICK - soft, gap));
    return vWorld.z < _Arch.x ? 1.0 : through;
}

void main()
{
#ifdef DITHER
    if (IsOpen(_Dither)) discard;
#endif
    vec3 normal = normalize(vNormal);
#ifdef HERO_POINT_LIGHT
    // Neither the tunnel hides him who is in the chamber, nor a stone that the camera has before it, nor the gate's at the end.
    vec3 eye = _CameraPosition.xyz, hero = _HeroLightPos.xyz;
    float solid = mix(0.35, 1.0, Ramp(_Mouth - 2.5, _Mouth - 0.5, hero.z) * Ramp(_Mouth + 23.0, _Mouth + 21.0, hero.z));
    if (vWorld.y > 0.1 && solid < 1.0 && distance(vWorld, eye) < distance(hero, eye) - 1.5 && IsOpen(solid)) discard;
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
