// A gate out of the hollow, and what is seen through it.
shader "Kestrun/Scene/View"
from "Scene/Hollow/rock.shader"
property vector _Way 4.5 7.1 -46 3.2    // its middle, and half its width
property color _Air F4E2CC              // what lies before it from afar
pass
  cull back

vertex
void main()
{
    Place(0.0);
    // No floor of a room, which is seen from everywhere.
    vNormal = vec3(0.0);
    TellOwn();
    vAir = vec4(_Air.rgb, 0.4 * clamp((distance(vWorld, _CameraPosition.xyz) - 14.0) / 30.0, 0.0, 1.0));
}

fragment
void main()
{
#ifdef OUTSIDE
    // From beside the room one would see it also past the wall around the gate.
    vec3 way = _CameraPosition.xyz - vWorld;
    vec3 past = vWorld + way * ((_Way.z - vWorld.z) / way.z);
    if ((vWorld.z - _Way.z) * _Way.z > 0.0 && distance(past.xy, _Way.xy) > _Way.w) discard;
#ifndef LEAVES
    // And from another room past the wall around the opening between.
    if (Beside(vWorld, _HeroRoom) > 0.3) discard;
#endif
#endif
    if (Own() == 0.0) discard;
    oColor = vec4(mix(vColor.rgb, vAir.rgb, vAir.a), 1.0);
}
