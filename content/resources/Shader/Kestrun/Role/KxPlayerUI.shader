// A player character that is shown in a window. A light in front of it gives it a soft shine.
shader "Kestrun/Role/KxPlayerUI"
from "Shader/Kestrun/Role/KxPlayer.shader"
tag Bloom true                          // the character can glow, if the window wants this
property color _RimColor 1A1815         // darker than in the world, because a bright line would look too hard against a dark background
property float _StraightSpec 0
property float _StraightSpecDir 0       // how far the light is above the camera's direction
property float _StraightSpecPower 60
property float _StraightSpecIntensity 1
keyword ON_SHOW

fragment
void main()
{
    vec3 normal = Normal();
    vec3 eye = ToCamera(vWorld), light = normalize(eye + vec3(0.0, _StraightSpecDir, 0.0));
    float sheen = Ramp(0.1, 0.5, pow(max(dot(normal, normalize(eye + light)), 0.0), _StraightSpecPower));
    vec4 color = BodyColor(normal);
    color.rgb += (0.06 + color.rgb * 0.2) * (_StraightSpec * _StraightSpecIntensity * sheen);
    oColor = FinalColor(color);
}
