// What grows and lies on the ground, in the same light.
shader "Kestrun/Scene/GrassLightmap"
from "Shader/Kestrun/Scene/LightmapRain.shader"

fragment
void main()
{
    oColor = SeenPlain();
}
