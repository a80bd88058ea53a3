// Draws only depth, as a light sees it. What shows both its sides throws its shadow with both.
shader "Engine/Shadow"
property float _Cull 0
pass
  cull _Cull
  color off
  offset 2

vertex
#include "engine"
void main()
{
    gl_Position = ToClip(ReadVertex().position);
}

fragment
void main()
{
}
