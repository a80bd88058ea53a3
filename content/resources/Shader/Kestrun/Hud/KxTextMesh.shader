// Text above entities.
shader "Kestrun/Hud/KxTextMesh"
from "Shader/Kestrun/Hud/KxSpriteMesh.shader"
queue 3000
