// The evening's gate, and what is seen through it.
shader "Kestrun/Scene/View"
from "Scene/Hollow/rock.shader"
pass
  cull back

vertex
void main()
{
    Place(0.0);
    vAir = vec4(_Evening.rgb, 0.4 * clamp((distance(vWorld, _CameraPosition.xyz) - 14.0) / 30.0, 0.0, 1.0));
}

fragment
void main()
{
#ifdef OUTSIDE
    // From beside the room one would see it also past the wall around the gate.
    const vec4 GATE = vec4(4.5, 7.1, -46.0, 3.2);
    vec3 way = _CameraPosition.xyz - vWorld;
    vec3 past = vWorld + way * ((GATE.z - vWorld.z) / way.z);
    if (vWorld.z < GATE.z && distance(past.xy, GATE.xy) > GATE.w) discard;
#endif
    // For whoever stands before the gate, all that lies behind it is the gate.
    if (IsHidden(vec3(vWorld.xy, _HeroRoom.y < _Arch.x ? max(vWorld.z, -47.0) : vWorld.z))) discard;
    oColor = vec4(mix(vColor.rgb, vAir.rgb, vAir.a), 1.0);
}
