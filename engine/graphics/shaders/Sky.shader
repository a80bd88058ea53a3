// Draws the sky as a gradient of three colours, which is brighter around the sun. In fog, the horizon has the colour of
// the fog, so that distant land fades into it. The sky is drawn after all solid objects, so that no time is spent on
// hidden pixels.
shader "Engine/Sky"
queue 2900
property color _TopColor 5FA8DC
property color _HorizonColor F3E6C8
property color _GroundColor B9C7BE
property float _Glow 0.08
pass
  write off
  cull off

shared
#include "engine"
varying vec3 vDirection;

vertex
void main()
{
    // The corners of the quad are those of the image. Compute their directions without the near and far plane, because
    // those of a mirrored view can be slanted.
    vec2 coord = (aPosition.xy + _Projection[2].xy) / vec2(_Projection[0][0], _Projection[1][1]);
    vDirection = _CameraForward.w == 1.0 ? _CameraForward.xyz : vec3(coord, -1.0) * mat3(_View);
    gl_Position = vec4(aPosition.xy, 1.0, 1.0);
}

fragment
out vec4 oColor;
void main()
{
    vec3 direction = normalize(vDirection);
    #ifdef FOG
    vec3 horizon = AirColor(direction), ground = horizon;
#else
    vec3 horizon = _HorizonColor.rgb, ground = _GroundColor.rgb;
#endif
    float low = 1.0 - smoothstep(0.0, 0.75, direction.y);
    vec3 color = mix(_TopColor.rgb, horizon, low * low);
    color = mix(color, ground, smoothstep(0.0, -0.25, direction.y));
    // The sky is brighter near the direction in which the horizon glows.
    float facing = max(dot(direction, _Dawn.xyz), 0.0);
    facing *= facing * facing;
    color += _DawnColor.rgb * (_Glow * _Dawn.w * facing * facing * low);
    oColor = vec4(color, 1.0);
}
