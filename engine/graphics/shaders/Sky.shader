// The sky as three bands of colour that melt into one another, with a glow around the first far light. The horizon takes
// the fog's colour where there is fog, so that the land dissolves into it. Drawn after everything solid, so that no pixel
// of it is coloured in vain.
shader "Engine/Sky"
queue 2900
property color _TopColor 5FA8DC
property color _HorizonColor F3E6C8
property color _GroundColor B9C7BE
property float _Glow 0.35
pass
  write off
  cull off

shared
#include "engine"
varying vec3 vDirection;

vertex
void main()
{
    // The quad's corners are those of the picture; their place on the far plane gives the direction.
    mat4 toWorld = inverse(_ViewProjection);
    vec4 far = toWorld * vec4(aPosition.xy, 1.0, 1.0), near = toWorld * vec4(aPosition.xy, -1.0, 1.0);
    vDirection = far.xyz / far.w - near.xyz / near.w;
    gl_Position = vec4(aPosition.xy, 1.0, 1.0);
}

fragment
out vec4 oColor;
void main()
{
    vec3 direction = normalize(vDirection);
    #ifdef FOG
    vec3 horizon = _FogColor.rgb, ground = horizon;
#else
    vec3 horizon = _HorizonColor.rgb, ground = _GroundColor.rgb;
#endif
    float up = 1.0 - smoothstep(0.0, 0.75, direction.y);
    vec3 color = mix(_TopColor.rgb, horizon, up * up);
    color = mix(color, ground, smoothstep(0.0, -0.25, direction.y));
    if (FirstNearLight() > 0)
    {
        float toSun = max(dot(direction, _LightPosition[0].xyz), 0.0);
        float wide = toSun * toSun * toSun, narrow = wide * wide * wide * wide;
        color += _LightColor[0].rgb * _Glow * (0.5 * wide * wide + narrow * narrow * narrow * narrow);
    }
    oColor = vec4(color, 1.0);
}
