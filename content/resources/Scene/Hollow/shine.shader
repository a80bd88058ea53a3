// Beams of light and the glow around signs. They make everything behind them brighter, and fade out near the camera.
// They are invisible up to the first distance and fully visible from the second one on, in metres.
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
    PlaceStone();
    vColor.a *= clamp((distance(vWorld, _CameraPosition.xyz) - _Nearest) / (_Whole - _Nearest), 0.0, 1.0);
#ifdef DITHER
    vColor.a *= vOpacity;
#endif
}

fragment
void main()
{
    oColor = vColor;
}
