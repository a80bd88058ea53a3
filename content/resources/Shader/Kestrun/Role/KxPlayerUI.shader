// A player on show in a window: a light that stands straight before him gives him a soft sheen.
shader "Kestrun/Role/KxPlayerUI"
from "Shader/Kestrun/Role/KxPlayer.shader"
tag Bloom true                          // glows where the window wants it
property color _RimColor 1A1815         // before a dark ground a bright line would look as if cut out with scissors
property float _StraightSpec 0
property float _StraightSpecDir 0       // how far above the eye it stands
property float _StraightSpecPower 60
property float _StraightSpecIntensity 1
keyword ON_SHOW

fragment
void main()
{
    vec3 normal = Normal();
    vec3 eye = ToCamera(vWorld), light = normalize(eye + vec3(0.0, _StraightSpecDir, 0.0));
    float sheen = Ramp(0.1, 0.5, pow(max(dot(normal, normalize(eye + light)), 0.0), _StraightSpecPower));
    vec4 color = Body(normal);
    color.rgb += (0.06 + color.rgb * 0.2) * (_StraightSpec * _StraightSpecIntensity * sheen);
    oColor = Seen(color);
}
