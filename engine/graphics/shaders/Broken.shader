// Replaces a shader that is missing or doesn't compile. It draws in magenta, so that the error is easy to notice.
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
