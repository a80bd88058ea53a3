// What is seen through the evening's gate.
shader "Kestrun/Scene/View"
from "Scene/Hollow/rock.shader"
pass
  cull back

vertex
void main()
{
    Place(0.0);
    vSpot = vWorld;
    vSolid = 1.0;
}

fragment
void main()
{
    if (IsHidden()) discard;
    oColor = vec4(vColor.rgb, 1.0);
}
