// Clouds in the morning: cream on the side of the sun, and cooler on the other side.
shader "Kestrun/Scene/Cloud"
from "Engine/Lit"
property color _LitColor FFF3D6
property color _ShadeColor B9AEBB
pass

vertex
void main()
{
    Vertex v = ReadVertex();
    PlaceVertex(v);
    // The clouds are round and far away, so it is enough to compute their soft light at the vertices.
    float lit = smoothstep(-0.1, 0.8, dot(v.normal, _LightPosition[0].xyz));
    vColor.rgb = Fog(vColor.rgb * mix(_ShadeColor.rgb, _LitColor.rgb, lit) * 1.08);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vec4(vColor.rgb, 1.0);
}
