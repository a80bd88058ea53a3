// The rock around all rooms of the hollow, which only a camera outside of them sees.
shader "Kestrun/Scene/Mountain"
from "Scene/Hollow/rock.shader"
queue 2001                              // after the rest, which hides most of it
pass
  cull back

vertex
void main()
{
    Place(0.0);
    vec3 light = SkyLight(vNormal) * (0.75 + 0.45 * dot(vNormal, vec3(0.48, 0.6, 0.64)));
    // Around the way up the evening shines on what is near.
    light += _Evening.rgb * (0.4 * Ramp(_Arch.x, _Arch.x - 6.0, vWorld.z) * Ramp(24.0, 10.0, abs(vWorld.x - 2.0)));
#ifdef HERO_POINT_LIGHT
    vec3 way = _HeroLightPos.xyz - vWorld;
    float left = max(1.0 - dot(way, way) / _HeroLightRangeSq, 0.0);
    light += _HeroLightCol.rgb * (_HeroLightIntensity * left * left);
#endif
    float behind = clamp((_Arch.x - _CameraPosition.z) / 14.0, 0.0, 1.0);
    vec3 air = mix(_FogColor.rgb, _Dusk.rgb, behind);
    // What rises lies far away.
    float least = max(0.4 * behind, 0.45 * Ramp(0.9, 0.3, vNormal.y));
    vColor.rgb = mix(Soften(vColor.rgb * light), air, max(FogAmount(vWorld), least));
}

fragment
void main()
{
    oColor = vec4(vColor.rgb, 1.0);
}
