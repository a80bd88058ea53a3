// The bars of the hollow. They go with the stones of their arch, and all of them when they stand between the camera and the hero's room.
// Who stands at them is seen past them from beyond.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
queue 2110                              // over whoever they fade before
pass
  blend alpha

fragment
void main()
{
#ifdef LEAVES
    float part = abs(vWorld.z - Opening().x) < 1.0 ? _Arches.z : Own();
#else
    float part = Own();
#endif
    if (part == 0.0) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), part);
}
