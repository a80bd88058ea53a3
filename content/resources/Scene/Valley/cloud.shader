// Clouds in the morning: cream where the sun is, and softly cooler round to where it isn't.
shader "Kestrun/Scene/Cloud"
from "Engine/Lit"
property color _LitColor FFF3D6
property color _ShadeColor B9AEBB
pass

fragment
#include "look"
out vec4 oColor;
void main()
{
    vec3 normal = normalize(vNormal);
    float lit = smoothstep(-0.1, 0.8, dot(normal, _Suns[0].xyz));
    oColor = vec4(Fog(vColor.rgb * mix(_ShadeColor.rgb, _LitColor.rgb, lit) * 1.08), 1.0);
}
