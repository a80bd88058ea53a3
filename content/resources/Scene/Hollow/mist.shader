// Mist that drifts over the water in long streaks. It parts before whoever comes near, and around the hero.
shader "Kestrun/Scene/Mist"
from "Scene/Hollow/rock.shader"
queue 3000
pass
  cull off
  write off
  blend alpha

vertex
void main()
{
    Place(0.0);
    vColor.a *= Ramp(9.0, 18.0, distance(vWorld, _CameraPosition.xyz));
#ifdef HERO_POINT_LIGHT
    vColor.a *= Ramp(3.0, 9.0, distance(vWorld, _HeroLightPos.xyz));
#endif
}

fragment
// Hardly another curve than a sine, for a quarter of its work.
float Wave(float x)
{
    float away = abs(fract(x * 0.15915494 + 0.25) * 2.0 - 1.0);
    return 1.0 - away * away * (6.0 - 4.0 * away);
}

void main()
{
    vec2 place = vWorld.xz + vec2(vWorld.y * 7.0, _Time.x * 0.25);
    float swell = Wave(place.x * 0.5 + 1.4 * Wave(place.y * 0.67 + _Time.x * 0.1)) + Wave(place.y * 1.3 + 1.3 * Wave(place.x * 0.61));
    oColor = vec4(vColor.rgb, vColor.a * Ramp(-0.9, 0.9, swell));
}
