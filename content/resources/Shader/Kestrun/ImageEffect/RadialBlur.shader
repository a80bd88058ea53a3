// The same for a camera's own picture.
shader "Kestrun/ImageEffect/RadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTextureRadialBlur.shader"
