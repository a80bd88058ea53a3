// Grass and small objects on the ground. They are lit like the ground.
shader "Kestrun/Scene/GrassLightmap"
from "Shader/Kestrun/Scene/LightmapRain.shader"

fragment
void main()
{
    oColor = PlainGroundColor();
}
