// Clouds, which the morning lets shine: nothing takes the edge off their light.
shader "Kestrun/Scene/Cloud"
from "Engine/Lit"
pass

fragment
#include "look"
out vec4 oColor;
void main()
{
    oColor = vec4(Fog(min(Paint(vColor.rgb, vWorld, normalize(vNormal)), 1.0), vWorld), 1.0);
}
