// Bodies of glass, mist and veils, by the alpha of their colours. Only what is in front of them shows, not their inside.
shader "Kestrun/Role/KxCharacter(Transparent)"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2950                              // over the sky
pass depth
  color off
pass
  write off
  blend alpha
