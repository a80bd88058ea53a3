// Clouds in the morning: cream where the sun is, and softly cooler round to where it isn't.
shader "Kestrun/Scene/Cloud"
from "Engine/Lit"
property color _LitColor FFF3D6
property color _ShadeColor B9AEBB
pass

vertex
void main()
{
    Vertex v = ReadVertex();
    Place(v);
    // They are round and far away, so their light is soft enough to be found at the corners.
    float lit = smoothstep(-0.1, 0.8, dot(v.normal, _LightPosition[0].xyz));
    vColor.rgb = Fog(vColor.rgb * mix(_ShadeColor.rgb, _LitColor.rgb, lit) * 1.08);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vec4(vColor.rgb, 1.0);
}
