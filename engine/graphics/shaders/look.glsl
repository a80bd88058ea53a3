// The lighting that most shaders share. It looks like a picture book: light falls in two soft steps, and shadows are
// bluish.

// Returns 0 below the first limit, 1 above the second one, and a linear value in between. This is faster than smoothstep,
// and soft enough for these edges.
float Ramp(float from, float to, float value)
{
    return clamp((value - from) * (1.0 / (to - from)), 0.0, 1.0);
}

// Returns the alpha of an object that fades out. It is already 0 when the parameter has decreased to 0.35.
float FadeAlpha(float opacity)
{
    return Ramp(0.35, 1.0, opacity);
}

// Returns how much of a directional light a surface shows: nothing, most of it, or all of it, with soft edges between the
// three areas.
float LightSteps(float facing)
{
    return 0.62 * Ramp(-0.05, 0.08, facing) + 0.38 * Ramp(0.42, 0.60, facing);
}

// Returns the ambient light, which is more bluish from above and a little warmer from below.
vec3 SkyLight(vec3 normal)
{
    return _Ambient.rgb * (vec3(0.92, 0.90, 0.92) + vec3(0.06, 0.12, 0.18) * normal.y);
}

// Returns the light of all point lights.
vec3 NearLights(vec3 world, vec3 normal)
{
    vec3 light = vec3(0.0);
#if defined NEAR_LIGHTS && !defined VERTEX
    // Point lights have a softer edge than the sun.
    for (int i = FirstNearLight(); i < LightCount(); i++)
    {
        vec3 direction;
        vec3 color = NearLight(i, world, direction);
        light += color * Ramp(-0.25, 0.75, dot(normal, direction));
    }
#endif
    return light;
}

// Returns all light that falls on a point. The last parameter is the largest share of the sunlight that can reach it, for
// places that are always in a shadow.
vec3 GatherLight(vec3 world, vec3 normal, float sun)
{
    vec3 light = SkyLight(normal);
#ifdef LIGHT_MAP
    // The light map already contains the ambient light and the directional lights.
    light = texture(_LightMap, vLightMap).rgb * 2.0;
#else
    light += _Suns[1].rgb * (LightSteps(dot(normal, _Suns[0].xyz)) * min(SunReaches(), sun));
#ifdef SECOND_SUN
    light += _Suns[3].rgb * LightSteps(dot(normal, _Suns[2].xyz));
#endif
#endif
    return light + NearLights(world, normal);
}

// Returns the colour of a lit surface. A little blue is added everywhere. It is most visible in shadows, which are bluish
// even on surfaces without any blue.
vec3 LitColor(vec3 color, vec3 world, vec3 normal, float sun)
{
    return color * GatherLight(world, normal, sun) + _Ambient.rgb * vec3(0.01, 0.035, 0.10) * (normal.y * 0.5 + 0.5);
}

vec3 LitColor(vec3 color, vec3 world, vec3 normal)
{
    return LitColor(color, world, normal, 1.0);
}

// Returns a line of light along the outline of an object, which is brighter on surfaces that face upwards.
vec3 RimLight(vec3 world, vec3 normal, vec3 color, float width)
{
    float edge = 1.0 - abs(dot(normal, ToCamera(world)));
    return color * Ramp(1.0 - width, 1.0 - width * 0.4, edge) * (0.6 + 0.4 * normal.y);
}

// Reduces very bright colours gradually, so that details in them stay visible.
vec3 Soften(vec3 color)
{
    vec3 over = clamp(color - 0.75, 0.0, 0.75);
    return color - over * over * (1.667 - 1.333 * over);
}
