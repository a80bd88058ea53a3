// The storybook look, in one place for every shader that wants it: light falls in two soft steps, shadows are cool, and
// distance turns into watercolour.

// How much of a far light reaches a surface: none, most, or all of it, with soft edges between.
float LightSteps(float facing)
{
    return 0.62 * smoothstep(-0.06, 0.10, facing) + 0.38 * smoothstep(0.42, 0.62, facing);
}

// All light that falls on a point, without what the surface does with it.
vec3 GatherLight(vec3 world, vec3 normal)
{
    // The sky lights from above, the ground gives back a little warmth from below.
    vec3 light = _Ambient.rgb * mix(vec3(0.86, 0.78, 0.74), vec3(0.98, 1.02, 1.10), normal.y * 0.5 + 0.5);
    bool isBaked = vLightMap.z > 0.0;
    if (isBaked) light = texture(_LightMap, vLightMap.xy).rgb * 2.0;

    for (int i = 0; i < LightCount(); i++)
    {
        Light lamp;
        if (!GetLight(i, world, lamp) || (isBaked && lamp.isFar)) continue;
        float facing = dot(normal, lamp.direction);
        // A near lamp has a round, softer falloff than the sun.
        light += lamp.color * (lamp.isFar ? LightSteps(facing) : lamp.strength * smoothstep(-0.25, 0.75, facing));
    }
    return light;
}

// A line of light along the outline, stronger towards the sky.
vec3 RimLight(vec3 world, vec3 normal, vec3 color, float power)
{
    float edge = 1.0 - max(dot(normal, ToCamera(world)), 0.0);
    return color * smoothstep(0.35, 0.75, pow(edge, power)) * (0.6 + 0.4 * normal.y);
}

// Bright colours roll off softly in place of burning out.
vec3 Soften(vec3 color)
{
    vec3 over = max(color - 0.8, 0.0);
    return min(color, 0.8) + over / (1.0 + over * 3.0);
}
