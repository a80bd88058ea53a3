// Players: a brighter outline lets them stand out among the beasts.
shader "Kestrun/Role/KxPlayer"
from "Shader/Kestrun/Role/KxCharacter.shader"
property color _RimColor 948A78
