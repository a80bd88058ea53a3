// The same for the component that both brightens and blurs.
shader "Kestrun/ImageEffect/EditorBCS"
from "Shader/Kestrun/ImageEffect/ScreenTextureBCS.shader"
