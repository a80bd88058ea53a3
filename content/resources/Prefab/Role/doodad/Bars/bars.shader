// The bars of the hollow. They go with the stones of their arch, and all of them when they stand between the camera and the hero's room.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
pass

fragment
void main()
{
    if (Own() == 0.0) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
}
