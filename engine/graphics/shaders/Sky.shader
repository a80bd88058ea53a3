// The sky as three bands of colour that melt into one another, with a glow where the sun stands. The horizon takes
// the fog's colour where there is fog, so that the land dissolves into it. Drawn after everything solid, so that no pixel
// of it is coloured in vain.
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
    // The quad's corners are those of the picture. Where the view begins and ends doesn't count: a mirror's is slanted.
    vec2 place = (aPosition.xy + _Projection[2].xy) / vec2(_Projection[0][0], _Projection[1][1]);
    vDirection = _CameraForward.w == 1.0 ? _CameraForward.xyz : vec3(place, -1.0) * mat3(_View);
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
    // Around the sun, or where it will be, the sky is brighter.
    float facing = max(dot(direction, _Dawn.xyz), 0.0);
    facing *= facing * facing;
    color += _DawnColor.rgb * (_Glow * _Dawn.w * facing * facing * low);
    oColor = vec4(color, 1.0);
}
