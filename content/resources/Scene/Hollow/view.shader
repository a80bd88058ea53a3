// A gate out of the hollow, and what is seen through it.
shader "Kestrun/Scene/View"
from "Scene/Hollow/rock.shader"
property color _Air F4E2CC              // what lies before it from afar
pass
  cull back

vertex
void main()
{
    Place(0.0);
    vAir = vec4(_Air.rgb, 0.4 * clamp((distance(vWorld, _CameraPosition.xyz) - 14.0) / 30.0, 0.0, 1.0));
}

fragment
void main()
{
    oColor = vec4(mix(vColor.rgb, vAir.rgb, vAir.a), 1.0);
}
