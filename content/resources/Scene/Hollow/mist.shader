// Mist that drifts over the water in long streaks. It fades out near the camera and around the hero.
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
    PlaceVertex(0.0);
    vColor.a *= Ramp(9.0, 18.0, distance(vWorld, _CameraPosition.xyz));
#ifdef HERO_POINT_LIGHT
    vColor.a *= Ramp(3.0, 9.0, distance(vWorld, _HeroLightPos.xyz));
#endif
}

fragment
// Returns nearly the same as a sine, in about a quarter of the time.
float Wave(float x)
{
    float offset = abs(fract(x * 0.15915494 + 0.25) * 2.0 - 1.0);
    return 1.0 - offset * offset * (6.0 - 4.0 * offset);
}

void main()
{
    vec2 position = vWorld.xz + vec2(vWorld.y * 7.0, _Time.x * 0.25);
    float swell = Wave(position.x * 0.5 + 1.4 * Wave(position.y * 0.67 + _Time.x * 0.1)) + Wave(position.y * 1.3 + 1.3 * Wave(position.x * 0.61));
    oColor = vec4(vColor.rgb, vColor.a * Ramp(-0.9, 0.9, swell));
}
