// The sky as three bands of colour that melt into one another, with a glow around the first far light. The horizon takes
// the fog's colour where there is fog, so that the land dissolves into it.
shader "Engine/Sky"
queue 1000
property color _TopColor 5FA8DC
property color _HorizonColor F3E6C8
property color _GroundColor B9C7BE
property float _Glow 0.35
pass
  test off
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
    vec3 horizon = _FogRange.x > 0.0 ? _FogColor.rgb : _HorizonColor.rgb;
    float up = direction.y;
    vec3 color = mix(horizon, _TopColor.rgb, 1.0 - pow(1.0 - smoothstep(0.0, 0.75, up), 1.8));
    color = mix(color, _FogRange.x > 0.0 ? horizon : _GroundColor.rgb, smoothstep(0.0, -0.25, up));
    if (LightCount() > 0 && _LightPosition[0].w == 0.0)
    {
        float toSun = max(dot(direction, _LightPosition[0].xyz), 0.0);
        color += _LightColor[0].rgb * _Glow * (0.5 * pow(toSun, 6.0) + pow(toSun, 64.0));
    }
    oColor = vec4(color, 1.0);
}
