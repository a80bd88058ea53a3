// Banners in the wind: cloth swings the wider, the further it is from the pole at its mesh's origin.
shader "Kestrun/Scene/Cloth"
from "Engine/Lit"
property float _Pole 0.15       // so far from the middle everything stands still
property float _Swing 0.16
pass
  cull off

vertex
void main()
{
    Vertex v = ReadVertex();
    float away = max(abs(aPosition.x) - _Pole, 0.0);
    // Each banner waves in its own time.
    float phase = away * 2.6 - _Time.x * 4.2 + dot(floor(v.position.xz * 0.2), vec2(1.7, 2.3));
    v.position += vec3(0.25 * cos(phase * 0.6), 0.35 * cos(phase), 1.0 * sin(phase)) * (away * _Swing);
    vWorld = v.position;
    vNormal = normalize(v.normal - vec3(0.9, 0.0, 0.0) * (cos(phase) * sign(v.normal.z) * min(away, 1.0)));
    vColor = v.color;
    vCoord = v.coord;
#ifdef DITHER
    vSolid = Solid();
#endif
    gl_Position = ToClip(v.position);
}
