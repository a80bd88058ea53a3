// Transparent bodies and clothes, such as glass, mist and veils. The alpha of the colour is their opacity. The first
// pass only writes the depth, so that surfaces behind the front one don't show through.
shader "Kestrun/Role/KxCharacter(Transparent)"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2950                              // after the sky
pass depth
  color off
pass
  write off
  blend alpha
