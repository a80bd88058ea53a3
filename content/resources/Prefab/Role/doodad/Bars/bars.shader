// The bars of the hollow. They go with the stones of their arch, and all of them when they stand between the camera and the hero's room.
// Who stands at them is seen past them from beyond: they go when the camera passes them, from where they are no more than a line.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
pass

fragment
void main()
{
#ifdef LEAVES
    float at = Opening().x;
    if ((_CameraPosition.z - at) * (CHAMBER - at) < 0.0) discard;
#else
    if (Own() == 0.0) discard;
#endif
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
}
