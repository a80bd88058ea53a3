// Ground with a normal map, in the rain.
shader "Kestrun/Scene/LightmapRain"
from "Shader/Kestrun/Scene/LightmapBump.shader"
property float _EnableRain 1
