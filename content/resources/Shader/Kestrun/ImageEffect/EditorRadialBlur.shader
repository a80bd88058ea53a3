// Does the same as ScreenTextureRadialBlur, for the component that changes the brightness and also blurs.
shader "Kestrun/ImageEffect/EditorRadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTextureRadialBlur.shader"
