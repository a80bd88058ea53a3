// Does the same as ScreenTextureRadialBlur, for the image of a single camera.
shader "Kestrun/ImageEffect/RadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTextureRadialBlur.shader"
