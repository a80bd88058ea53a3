// Objects that are too far away for the evening sun and the lantern to matter. Their vertex colours are the finished
// colours, and the alpha of these is the share of the fog.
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
