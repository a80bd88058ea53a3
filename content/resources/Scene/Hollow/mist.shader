// Mist that drifts along the ground in long streaks. It parts before whoever comes near, and around the hero.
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
    vSpot = vWorld;
    vColor.a *= float(IsSeenFrom(_HeroRoom));
}

fragment
void main()
{
    vec2 place = vWorld.xz + vec2(vWorld.y * 7.0, _Time.x * 0.25);
    float swell = sin(place.x * 0.5 + 1.4 * sin(place.y * 0.67 + _Time.x * 0.1)) + sin(place.y * 1.3 + 1.3 * sin(place.x * 0.61));
    float thick = Ramp(-0.9, 0.9, swell) * Ramp(5.0, 13.0, distance(vWorld, _CameraPosition.xyz));
#ifdef HERO_POINT_LIGHT
    thick *= Ramp(1.5, 7.0, distance(vWorld, _HeroLightPos.xyz));
#endif
    oColor = vec4(vColor.rgb, vColor.a * thick);
}
