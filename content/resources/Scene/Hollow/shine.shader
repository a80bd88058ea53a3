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
void main()
{
    Stand();
    vColor.a *= clamp((distance(vWorld, _CameraPosition.xyz) - _Nearest) / (_Whole - _Nearest), 0.0, 1.0);
#ifdef DITHER
    vColor.a *= vSolid;
#endif
}

fragment
void main()
{
    oColor = vColor;
}
