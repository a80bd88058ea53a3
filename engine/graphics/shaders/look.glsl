// The storybook look, in one place for every shader that wants it: light falls in two soft steps, shadows are cool, and
// distance turns into watercolour.

// 0 below one value, 1 above the other, straight between: cheaper than smoothstep, and these edges are soft enough.
float Ramp(float from, float to, float value)
{
    return clamp((value - from) * (1.0 / (to - from)), 0.0, 1.0);
}

// What hides somebody fades evenly, until nothing of it is left.
float Left(float solid)
{
    return Ramp(0.35, 1.0, solid);
}

// How much of a far light reaches a surface: none, most, or all of it, with soft edges between.
float LightSteps(float facing)
{
    return 0.62 * Ramp(-0.05, 0.08, facing) + 0.38 * Ramp(0.42, 0.60, facing);
}

// The sky lights from above, the ground gives back a little warmth from below.
vec3 SkyLight(vec3 normal)
{
    return _Ambient.rgb * (vec3(0.92, 0.90, 0.92) + vec3(0.06, 0.12, 0.18) * normal.y);
}

// That of lamps.
vec3 NearLights(vec3 world, vec3 normal)
{
    vec3 light = vec3(0.0);
#if defined NEAR_LIGHTS && !defined VERTEX
    // A lamp has a round, softer falloff than the sun.
    for (int i = FirstNearLight(); i < LightCount(); i++)
    {
        vec3 direction;
        vec3 color = NearLight(i, world, direction);
        light += color * Ramp(-0.25, 0.75, dot(normal, direction));
    }
#endif
    return light;
}

// All light that falls on a point, without what the surface does with it. So much of the sun gets past things that always
// stand in its way.
vec3 GatherLight(vec3 world, vec3 normal, float sun)
{
    vec3 light = SkyLight(normal);
#ifdef LIGHT_MAP
    // The map has the sky's and the far lights' share in it.
    light = texture(_LightMap, vLightMap).rgb * 2.0;
#else
    light += _Suns[1].rgb * (LightSteps(dot(normal, _Suns[0].xyz)) * min(SunReaches(), sun));
#ifdef SECOND_SUN
    light += _Suns[3].rgb * LightSteps(dot(normal, _Suns[2].xyz));
#endif
#endif
    return light + NearLights(world, normal);
}

// What a surface of a colour looks like. A breath of sky lies over everything and is seen most in the shadows, which
// stay cool even where a surface has no blue to give back.
vec3 Paint(vec3 color, vec3 world, vec3 normal, float sun)
{
    return color * GatherLight(world, normal, sun) + _Ambient.rgb * vec3(0.01, 0.035, 0.10) * (normal.y * 0.5 + 0.5);
}

vec3 Paint(vec3 color, vec3 world, vec3 normal)
{
    return Paint(color, world, normal, 1.0);
}

// A line of light along the outline, stronger towards the sky.
vec3 RimLight(vec3 world, vec3 normal, vec3 color, float width)
{
    float edge = 1.0 - abs(dot(normal, ToCamera(world)));
    return color * Ramp(1.0 - width, 1.0 - width * 0.4, edge) * (0.6 + 0.4 * normal.y);
}

// Bright colours roll off softly in place of burning out.
vec3 Soften(vec3 color)
{
    vec3 over = clamp(color - 0.75, 0.0, 0.75);
    return color - over * over * (1.667 - 1.333 * over);
}
