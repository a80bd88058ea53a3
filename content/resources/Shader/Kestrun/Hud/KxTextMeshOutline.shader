// Texts above entities with a line around each letter, readable over snow and over dark rock.
shader "Kestrun/Hud/KxTextMeshOutline"
from "Shader/Kestrun/Hud/KxSpriteMeshOutline.shader"
queue 3000
