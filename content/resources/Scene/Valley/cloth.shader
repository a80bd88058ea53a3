// Banners in the wind. The cloth moves more the further it is from the pole, which stands at the origin of the mesh.
shader "Kestrun/Scene/Cloth"
from "Engine/Lit"
property float _Pole 0.15       // nothing moves within this distance from the origin, in metres
property float _Swing 0.16
pass
  cull off

vertex
void main()
{
    Vertex v = ReadVertex();
    float poleDistance = max(abs(aPosition.x) - _Pole, 0.0);
    // The position of the banner changes the phase, so that banners don't move in step.
    float phase = poleDistance * 2.6 - _Time.x * 4.2 + dot(floor(v.position.xz * 0.2), vec2(1.7, 2.3));
    v.position += vec3(0.25 * cos(phase * 0.6), 0.35 * cos(phase), 1.0 * sin(phase)) * (poleDistance * _Swing);
    vWorld = v.position;
    vNormal = normalize(v.normal - vec3(0.9, 0.0, 0.0) * (cos(phase) * sign(v.normal.z) * min(poleDistance, 1.0)));
    vColor = v.color;
    vCoord = v.coord;
#ifdef DITHER
    vOpacity = ObjectOpacity();
#endif
    gl_Position = ToClip(v.position);
}
