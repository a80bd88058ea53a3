// Draws only depth, as a light sees it. What shows both its sides throws its shadow with both.
shader "Engine/Shadow"
property float _Cull 0
property float _Transparency 1      // less where somebody fades
pass
  cull _Cull
  color off
  offset 2

vertex
#include "engine"
void main()
{
    // The map knows no half shadows, and a full one would give away who is hidden.
    gl_Position = _Transparency > 0.6 ? ToClip(ReadVertex().position) : vec4(2.0, 2.0, 2.0, 1.0);
}

fragment
void main()
{
}
