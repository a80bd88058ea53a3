// A picture over all of the target, as it is. Changes of the whole picture begin with it.
shader "Kestrun/ImageEffect/ScreenTexture"
property texture _MainTex
pass
  cull off
  test off
  write off

shared
#include "engine"
varying vec2 vCoord;

vertex
void main()
{
    // Wherever the sheet stands, its corners are the target's.
    vCoord = aCoord0;
    gl_Position = vec4(aCoord0 * 2.0 - 1.0, 0.0, 1.0);
}

fragment
out vec4 oColor;
void main()
{
    oColor = texture(_MainTex, vCoord);
}
