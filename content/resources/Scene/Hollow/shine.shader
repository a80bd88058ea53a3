// Light that hangs in the air: around signs, and in beams. It adds to what is behind, and fades before whoever comes near.
shader "Kestrun/Scene/Shine"
from "Scene/Hollow/rock.shader"
queue 3000
property float _Nearest 3
property float _Whole 9
pass
  cull off
  write off
  blend add

vertex
// How much of it is seen from a room.
float Hang(vec3 spot, vec4 room)
{
    float part = float(AirBefore(spot, room) > 0.0);
#ifdef OUTSIDE
    part *= clamp(2.0 - Beside(spot, room), 0.0, 1.0);
#endif
    return part;
}

void main()
{
    vec3 spot = Stand();
    // It goes with its stone.
    vColor.a *= vSolid * clamp((distance(vWorld, _CameraPosition.xyz) - _Nearest) / (_Whole - _Nearest), 0.0, 1.0);
    float part = Hang(spot, _HeroRoom);
#ifdef LEAVES
    part = max(part, Hang(spot, _LeftRoom) * _LeftShare);
#endif
    vColor.a *= part;
    Leave(vColor.a == 0.0);
}

fragment
void main()
{
    oColor = vColor;
}
