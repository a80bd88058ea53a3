// Still water. It reflects the scene if this has a mirror (an object with the tag "Reflection"), and otherwise only the
// colour of the air. The ground below the water is visible from above, but not from the side.
shader "Kestrun/Scene/Water"
queue 2000
property color _Color 3F90CC        // the colour of deep water
property color _Shore 8FCFC4        // the colour of shallow water, where the vertex alpha is low
property float _Clear 0.5           // how much of these colours is visible from above
property float _Clouds 0.6          // the opacity of the reflected clouds
property float _Waves 0.004         // how far waves move the reflected image, as a fraction of the screen
pass

shared
#include "engine"
varying vec3 vWorld;
varying float vDepth;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vDepth = v.color.a;
    gl_Position = ToClip(v.position);
}

fragment
uniform sampler2D _ReflectionEffectTex;
uniform float _ReflectionEffectFade;
out vec4 oColor;

// Returns the slopes of long, flat waves that cross each other.
vec2 Waves(vec2 coord)
{
    float time = _Time.x;
    return vec2(
        sin(coord.y * 2.1 + coord.x * 0.7 + time * 0.9) + 0.4 * sin(coord.y * 4.7 - coord.x * 1.3 - time * 1.4),
        sin(coord.y * 1.3 - coord.x * 0.9 + time * 0.7));
}

// Returns the opacity of the reflected clouds. They drift slowly over the water.
float Clouds(vec2 coord)
{
    vec2 p = coord * vec2(0.55, 1.3) + vec2(_Time.x * 0.03, 0.0);
    float density = sin(p.x + 1.4 * sin(p.y * 0.6)) + sin(p.y * 0.9 + 1.1 * sin(p.x * 0.8 + 1.0)) + 0.3 * sin(p.x * 4.0 + p.y) + 0.3 * sin(p.x * 2.3 - p.y * 3.1);
    return smoothstep(0.8, 1.3, density);
}

void main()
{
    // How steeply the camera looks down at this point: 0 along the water, and 1 straight down.
    vec3 toCamera = ToCamera(vWorld);
    float steepness = toCamera.y;

    // The water reflects the colour of the air, or the scene if there is a mirror. More than 10 m away, the waves move the
    // reflected scene less and less.
    vec3 air = AirColor(normalize(vec3(-toCamera.x, 0.0, -toCamera.z)));
    vec3 reflected = mix(air, _Color.rgb, 0.4);
    float near = clamp(10.0 / length(_CameraPosition.xyz - vWorld), 0.0, 1.0);
    vec2 waves = Waves(vWorld.xz);
    vec2 coord = gl_FragCoord.xy * _Screen.zw + waves * (_Waves * near);
    reflected = mix(reflected, texture(_ReflectionEffectTex, coord).rgb, _ReflectionEffectFade);

    // Waves bundle the light, which draws a net of fine bright lines on the ground. In deep water it is fainter.
    float net = clamp(1.0 - 7.0 * abs(waves.x - waves.y), 0.0, 1.0) * (0.45 - 0.35 * vDepth);
    vec3 ground = mix(_Shore.rgb, _Color.rgb, vDepth) + net * vec3(0.6, 0.7, 0.6);
    // The ground is visible from above, most clearly in shallow water.
    float groundVisibility = mix(0.85, _Clear, vDepth) * smoothstep(0.12, 0.34, steepness);
    vec3 color = mix(reflected, ground, groundVisibility);
    color = mix(color, vec3(1.0), _Clouds * Clouds(vWorld.xz));

    // Distant water gets the colour of the horizon. The shore and the near sides of the waves stay bluer.
    float far = smoothstep(0.4, 0.17, steepness);
    float blue = max(smoothstep(0.9, 0.2, vDepth), smoothstep(0.1, 0.5, waves.x));
    color = mix(color, mix(air, _Color.rgb, 0.75 * blue), 0.85 * far);
    oColor = vec4(Fog(color, vWorld), 1.0);
}
