// The hollow's rock. The evening comes in through the arch, throws its shape through the chamber and warms the air beyond; the
// hero's lantern lights what is near him.
shader "Kestrun/Scene/Rock"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property color _Evening E6B27C          // the air beyond the arch
property vector _Arch -20 6.3 3.3 0     // where it stands, half its width, and the height of its round part
property float _Dither 1                // how much is drawn of what stands before the hero
keyword DITHER
pass

fragment
// How much of the sun gets past the arch.
float Evening()
{
    vec3 toSun = _Suns[0].xyz;
    vec3 past = vWorld + toSun * ((_Arch.x - vWorld.z) / toSun.z);
    float away = length(vec2(past.x, max(past.y - _Arch.z, 0.0)));
    return vWorld.z < _Arch.x ? 1.0 : Ramp(_Arch.y + 0.5, _Arch.y - 0.5, away);
}

void main()
{
#ifdef DITHER
    if (IsLeftOut(_Dither)) discard;
#endif
    vec3 normal = normalize(vNormal);
    vec3 light = GatherLight(vWorld, normal, Evening());
#ifdef HERO_POINT_LIGHT
    light += HeroLight(normal);
#endif
    vec3 air = mix(_FogColor.rgb, _Evening.rgb, Ramp(_Arch.x, _Arch.x - 14.0, vWorld.z));
    oColor = vec4(mix(Soften(vColor.rgb * light), air, FogAmount(vWorld)), 1.0);
}
