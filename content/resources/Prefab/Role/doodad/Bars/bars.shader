// The bars of the hollow. They go with the stones of their arch when they stand between the camera and the hero.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
pass

fragment
void main()
{
    if (IsHidden(vWorld)) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
}
