// The valley's sky in the morning: golden near the sun, and blue elsewhere. The blue becomes darker quickly above the
// horizon.
shader "Kestrun/Scene/Sky"
from "Engine/Sky"
property color _LowColor B5DAED         // a little above the horizon
property color _MiddleColor 8CC6E7
property color _TopColor 5AA3DC
property color _WarmColor E6CDA6        // on the golden side: above the horizon
property color _WarmTopColor D2CDB6
pass

fragment
out vec4 oColor;
void main()
{
    vec3 direction = normalize(vDirection);
    float up = max(direction.y, 0.0), facing = dot(normalize(direction.xz), normalize(_Dawn.xz));
    float warm = clamp((facing - 0.55) / 0.42, 0.0, 1.0) * (1.0 - smoothstep(0.12, 0.6, up));
    vec3 horizon = AirColor(direction);
    vec3 cool = mix(mix(_LowColor.rgb, _MiddleColor.rgb, smoothstep(0.03, 0.12, up)), _TopColor.rgb, smoothstep(0.1, 0.7, up));
    vec3 gold = mix(_WarmColor.rgb, _WarmTopColor.rgb, smoothstep(0.05, 0.2, up));
    oColor = vec4(mix(horizon, mix(cool, gold, warm), smoothstep(0.0, 0.055, up)), 1.0);
}
