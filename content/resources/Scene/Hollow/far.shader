// What is so far away that neither evening nor lantern are worth a sum: it has its colours, and the alpha of these says how much air
// lies before it.
shader "Kestrun/Scene/Far"
from "Engine/Unlit"

vertex
void main()
{
    Vertex v = ReadVertex();
    vColor = vec4(mix(v.color.rgb, Fog(v.color.rgb), v.color.a), 1.0);
    gl_Position = ToClip(v.position);
}

fragment
out vec4 oColor;
void main()
{
    oColor = vColor;
}
