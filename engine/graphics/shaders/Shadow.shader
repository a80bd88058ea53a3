// Draws only depth, for the shadow map. Objects that show both sides of their triangles also cast shadows with both.
shader "Engine/Shadow"
property float _Cull 0
property float _Transparency 1      // 1 for opaque objects, less for entities that fade out
pass
  cull _Cull
  color off
  offset 2

vertex
#include "engine"
void main()
{
    // The shadow map can't contain a weak shadow, and a full one would reveal a hidden entity. So draw a transparent
    // object outside the map.
    gl_Position = _Transparency > 0.6 ? ToClip(ReadVertex().position) : vec4(2.0, 2.0, 2.0, 1.0);
}

fragment
void main()
{
}
