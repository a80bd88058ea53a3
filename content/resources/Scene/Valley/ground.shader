// The valley's ground, in flat colours. The alpha of a vertex colour says how much sunlight can reach the vertex past
// all objects that never move. There is no haze on the ground, so that the grass keeps the strongest colour in the
// image. The shader doesn't read the textures that it inherits. They are only visible if the quality panel replaces
// this shader with another one for ground.
shader "Kestrun/Scene/GroundT4M"
from "Shader/Kestrun/Scene/LightmapT4MRain.shader"

fragment
void main()
{
    oColor = PlainGroundColor();
#ifdef DITHER
    oColor.a = FadeAlpha(vOpacity);
#endif
}
