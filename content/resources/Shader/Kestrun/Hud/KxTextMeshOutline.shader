// Text above entities with an outline around each letter, so that it is readable on bright and on dark ground.
shader "Kestrun/Hud/KxTextMeshOutline"
from "Shader/Kestrun/Hud/KxSpriteMeshOutline.shader"
queue 3000
