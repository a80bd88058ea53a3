// Does the same as ScreenTextureBCS, for the component that changes the brightness and also blurs.
shader "Kestrun/ImageEffect/EditorBCS"
from "Shader/Kestrun/ImageEffect/ScreenTextureBCS.shader"
