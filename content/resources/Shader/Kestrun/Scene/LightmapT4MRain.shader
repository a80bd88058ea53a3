// Ground with four textures, in the rain.
shader "Kestrun/Scene/LightmapT4MRain"
from "Shader/Kestrun/Scene/LightmapT4MBump.shader"
property float _EnableRain 1
