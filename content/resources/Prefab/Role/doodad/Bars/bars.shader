// The bars of the hollow. They go before whoever comes near, for they may stand between the camera and the hero.
shader "Kestrun/Scene/Bars"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property float _Gone 9
property float _Whole 10
pass

fragment
void main()
{
    if (IsLeftOut(clamp((distance(vWorld, _CameraPosition.xyz) - _Gone) / (_Whole - _Gone), 0.0, 1.0))) discard;
    vec3 light = GatherLight(vWorld, normalize(vNormal), 1.0);
    oColor = vec4(Fog(Soften(vColor.rgb * light), vWorld), 1.0);
}
