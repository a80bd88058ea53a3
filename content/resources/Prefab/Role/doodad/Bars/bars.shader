// The bars of the hollow. They go with the stones of their arch, and before the camera gets between or behind them.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
queue 2110                              // over whoever they fade before
pass
  blend alpha

shared
uniform vec4 _Grates;                   // how much of them is there, in the arch and in the opening to the hall

fragment
void main()
{
    float part = vWorld.z < 0.0 ? _Grates.x : _Grates.y;
    if (part == 0.0) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), part);
}
