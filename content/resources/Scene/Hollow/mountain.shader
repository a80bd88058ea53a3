// The rock around all rooms of the hollow, which only a camera outside of them sees. No evening gets there.
shader "Kestrun/Scene/Mountain"
from "Scene/Hollow/rock.shader"
queue 2001                              // behind all the rest
pass
  cull back

vertex
void main()
{
    Place(0.0);
    vMountain = Mountain(mix(_Mountain.rgb, vColor.rgb, 0.5));
}

fragment
void main()
{
    oColor = vec4(vMountain, 1.0);
}
