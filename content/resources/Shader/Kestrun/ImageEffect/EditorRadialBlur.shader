// The same for the component that both brightens and blurs.
shader "Kestrun/ImageEffect/EditorRadialBlur"
from "Shader/Kestrun/ImageEffect/ScreenTextureRadialBlur.shader"
