// The valley's ground in flat colours. The alpha of these says how much of the sun's light gets there, past all that always
// stands in its way. No haze lies over it: grass is the strongest colour of the picture. It knows the pictures of its
// relatives, which tests of quality put in its place.
shader "Kestrun/Scene/GroundT4M"
from "Shader/Kestrun/Scene/LightmapT4MRain.shader"

fragment
void main()
{
    oColor = SeenPlain();
#ifdef DITHER
    oColor.a = Left(vSolid);
#endif
}
