// The bars of the hollow. Nobody sees them from behind, where they would stand before the hero.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
queue 2110                              // over whoever they fade before
pass
  blend alpha

vertex
void main()
{
    Place(0.0);
    vColor.a = Ramp(-1.0, 1.0, (vWorld.z - _CameraPosition.z) * sign(vWorld.z));
}

fragment
void main()
{
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), vColor.a);
}
