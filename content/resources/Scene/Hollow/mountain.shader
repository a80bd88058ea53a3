// The rock around all rooms of the hollow, which only a camera outside of them sees. No evening gets there.
shader "Kestrun/Scene/Mountain"
from "Scene/Hollow/rock.shader"
queue 2001                              // behind all the rest
pass
  cull back

vertex
void main()
{
    Place(0.0);
}

fragment
void main()
{
    vec3 light = _Ambient.rgb;
#ifdef HERO_POINT_LIGHT
    light += HeroLight(normalize(vNormal), -1.0, 0.9);
#endif
    oColor = vec4(mix(vColor.rgb * light, _FogColor.rgb, 0.45 * FogAmount(vWorld)), 1.0);
}
