// What is drawn where a shader is missing or doesn't compile: so that nobody overlooks it.
shader "Engine/Broken"
pass
  cull off

vertex
#include "engine"
void main()
{
    gl_Position = ToClip(ReadVertex().position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vec4(1.0, 0.0, 1.0, 1.0);
}
