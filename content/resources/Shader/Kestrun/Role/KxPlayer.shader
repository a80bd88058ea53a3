// Player characters. Their outline is brighter than that of monsters, so that they are easy to find.
shader "Kestrun/Role/KxPlayer"
from "Shader/Kestrun/Role/KxCharacter.shader"
property color _RimColor 948A78
