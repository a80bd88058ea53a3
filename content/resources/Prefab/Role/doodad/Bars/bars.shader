// The bars that close the exits of the hollow during its fight. They are invisible from behind, because they would
// cover the hero there.
shader "Kestrun/Scene/Bars"
from "Scene/Hollow/rock.shader"
queue 2110                              // after the characters, because the bars are transparent in part
pass
  blend alpha

vertex
void main()
{
    PlaceVertex(0.0);
    // The middle of the hollow is at z = 0, and one exit is on each side of it. So the last parameter is how many metres
    // the camera is in front of the bars, seen from the middle. It is negative behind them.
    vColor.a = Ramp(-1.0, 1.0, (vWorld.z - _CameraPosition.z) * sign(vWorld.z));
}

fragment
void main()
{
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light)), vColor.a);
}
