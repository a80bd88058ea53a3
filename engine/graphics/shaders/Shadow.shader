// Draws only depth, as a light sees it.
shader "Engine/Shadow"
pass
  cull off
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
