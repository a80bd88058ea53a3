// Still water, which mirrors the world where the scene has a mirror (an object with the tag "Reflection"), and else the air.
// From above one looks into it, from the side across it.
shader "Kestrun/Scene/Water"
queue 2000
property color _Color 3F90CC        // of what lies below, where it is deep
property color _Shore 8FCFC4        // and where alpha says that it isn't
property float _Clear 0.5           // how much of that is seen from above
property float _Clouds 0.6          // how white the clouds are that it mirrors
property float _Waves 0.004         // how far they move what is mirrored, in parts of the picture
pass

shared
#include "engine"
varying vec3 vWorld;
varying float vDeep;

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vDeep = v.color.a;
    gl_Position = ToClip(v.position);
}

fragment
uniform sampler2D _ReflectionEffectTex;
uniform float _ReflectionEffectFade;
out vec4 oColor;

// Long, flat waves that cross one another.
vec2 Waves(vec2 place)
{
    float time = _Time.x;
    return vec2(
        sin(place.y * 2.1 + place.x * 0.7 + time * 0.9) + 0.4 * sin(place.y * 4.7 - place.x * 1.3 - time * 1.4),
        sin(place.y * 1.3 - place.x * 0.9 + time * 0.7));
}

// Flat clouds that drift over the water, with a crisp edge on one side.
float Clouds(vec2 place)
{
    vec2 p = place * vec2(0.55, 1.3) + vec2(_Time.x * 0.03, 0.0);
    float heap = sin(p.x + 1.4 * sin(p.y * 0.6)) + sin(p.y * 0.9 + 1.1 * sin(p.x * 0.8 + 1.0)) + 0.3 * sin(p.x * 4.0 + p.y) + 0.3 * sin(p.x * 2.3 - p.y * 3.1);
    return smoothstep(0.8, 1.3, heap);
}

void main()
{
    vec3 toCamera = ToCamera(vWorld);
    vec3 air = AirColor(normalize(vec3(-toCamera.x, 0.0, -toCamera.z)));
    vec3 above = mix(air, _Color.rgb, 0.4);
    float near = clamp(10.0 / length(_CameraPosition.xyz - vWorld), 0.0, 1.0);
    vec2 waves = Waves(vWorld.xz);
    vec2 place = gl_FragCoord.xy * _Screen.zw + waves * (_Waves * near);
    above = mix(above, texture(_ReflectionEffectTex, place).rgb, _ReflectionEffectFade);
    // Where waves meet they gather light, which lies on the ground as a net of fine lines.
    float net = clamp(1.0 - 7.0 * abs(waves.x - waves.y), 0.0, 1.0) * (0.45 - 0.35 * vDeep);
    vec3 below = mix(_Shore.rgb, _Color.rgb, vDeep) + net * vec3(0.6, 0.7, 0.6);
    vec3 color = mix(above, below, mix(0.85, _Clear, vDeep) * smoothstep(0.12, 0.34, toCamera.y));
    color = mix(color, vec3(1.0), _Clouds * Clouds(vWorld.xz));
    // Far away it takes the light of the horizon, but for the shore, which mirrors its banks, and the near sides of the waves.
    float far = smoothstep(0.4, 0.17, toCamera.y);
    float blue = max(smoothstep(0.9, 0.2, vDeep), smoothstep(0.1, 0.5, waves.x));
    color = mix(color, mix(air, _Color.rgb, 0.75 * blue), 0.85 * far);
    oColor = vec4(Fog(color, vWorld), 1.0);
}
