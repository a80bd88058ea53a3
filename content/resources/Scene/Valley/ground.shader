// Ground, and what grows and lies on it. The alpha of its colours says how much of the sun's light gets there, past all that
// always stands in its way. No haze lies over it: grass is the strongest colour of the picture.
shader "Kestrun/Scene/Ground"
from "Engine/Lit"
pass

fragment
#include "look"
out vec4 oColor;
void main()
{
    vec3 normal = normalize(gl_FrontFacing ? vNormal : -vNormal);
    oColor = vec4(Fog(Soften(vColor.rgb * GatherLight(vWorld, normal, vColor.a)), vWorld), 1.0);
}
