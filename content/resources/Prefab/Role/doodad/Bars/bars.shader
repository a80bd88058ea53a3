// The bars of the hollow. They go with the stones of their arch, and all of them when they stand between the camera and the hero's room.
// Who stands at them is seen past them from beyond.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
pass

fragment
void main()
{
#ifdef LEAVES
    bool isGone = abs(vWorld.z - Opening().x) < 1.0 ? IsFaded(_Arches.z) : Own() == 0.0;
#else
    bool isGone = Own() == 0.0;
#endif
    if (isGone) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
}
