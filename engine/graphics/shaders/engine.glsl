// What every shader can use after #include "engine". In a "shared" section "varying" stands for what the vertex section
// writes and the fragment section reads.

#define MAX_LIGHTS 16

layout(std140) uniform EngineCamera
{
    mat4 _ViewProjection;
    mat4 _View;
    mat4 _Projection;
    vec4 _CameraPosition;   // xyz
    vec4 _CameraForward;    // xyz; w is 1 for an orthographic camera
    vec4 _CameraClip;       // near, far
    vec4 _Screen;           // width and height of the target in pixels, 1 / width, 1 / height
    vec4 _Time;             // seconds since the start, seconds since the last frame, the same two unscaled
    vec4 _Ambient;
    vec4 _FogColor;
    vec4 _FogRange;         // mode (0 off, 1 linear, 2 exponential, 3 squared), start, end, density
    vec4 _Dawn;             // where the horizon glows; w is how much
    vec4 _DawnColor;
    vec4 _LightCount;       // all, far ones, 1 where the first one has a shadow map
    vec4 _LightPosition[MAX_LIGHTS];    // xyz; w is 0 where xyz is the direction towards a far light
    vec4 _LightColor[MAX_LIGHTS];       // rgb with its intensity; w is the range
    ivec4 _LightMask[MAX_LIGHTS];       // x: the layers that it lights
    mat4 _ShadowMatrix;                 // from the world into the fine part of the shadow map, its left half
    vec4 _ShadowRest;                   // from there into the other part: scale, offset
    vec4 _ShadowStep;                   // size of a fine pixel in the world, and of one in its part
};

vec3 ToCamera(vec3 world)
{
    return _CameraForward.w == 1.0 ? -_CameraForward.xyz : normalize(_CameraPosition.xyz - world);
}

// The colour of the air in a direction: the fog's, which the sun warms from behind.
vec3 AirColor(vec3 direction)
{
    float facing = max(dot(direction, _Dawn.xyz), 0.0);
    facing *= facing;
    return mix(_FogColor.rgb, _DawnColor.rgb, facing * facing * _Dawn.w);
}

// From 0 at the camera to 1 where nothing but fog is left, or to the alpha of the fog's colour.
float FogAmount(vec3 world)
{
#ifndef FOG
    return 0.0;
#else
    float distance = length(world - _CameraPosition.xyz);
#if FOG == 1
    return clamp((distance - _FogRange.y) / (_FogRange.z - _FogRange.y), 0.0, 1.0) * _FogColor.a;
#elif FOG == 2
    return (1.0 - exp(-distance * _FogRange.w)) * _FogColor.a;
#else
    float depth = distance * _FogRange.w;
    return (1.0 - exp(-depth * depth)) * _FogColor.a;
#endif
#endif
}

#ifdef FOG
varying vec4 vFog;      // the air between camera and vertex, and how much of it
#endif
#ifdef LIGHT_MAP
varying vec2 vLightMap;
#endif
#ifdef SHADOWS
varying vec3 vShadowPlace;
#endif

// The first two far lights that shine on the object's layer, black where there are fewer: direction towards the light
// and colour of each. The first direction's w is 1 where the shadow map belongs to it.
uniform vec4 _Suns[4];

// For what has its vertices close together: the fog is worked out at these.
vec3 Fog(vec3 color)
{
#ifdef FOG
    return mix(color, vFog.rgb, vFog.a);
#else
    return color;
#endif
}

#ifdef VERTEX

in vec3 aPosition;
in vec3 aNormal;
in vec4 aTangent;
in vec4 aColor;
in vec2 aCoord0;
in vec2 aCoord1;
in vec2 aCoord2;
in vec2 aCoord3;
in ivec4 aBones;
in vec4 aWeights;

uniform samplerBuffer _Objects;     // four texels an object: world matrix, place in the light map or first bone
uniform samplerBuffer _Bones;       // three texels a bone
uniform int _FirstObject;

struct Vertex
{
    vec3 position;      // this and the next two in the world
    vec3 normal;
    vec4 tangent;
    vec4 color;
    vec2 coord;
};

// From the mesh to the world, for a position written in front of it: vec4(p, 1) * matrix.
mat3x4 ObjectMatrix(int object)
{
#ifndef SKINNED
    return mat3x4(texelFetch(_Objects, object), texelFetch(_Objects, object + 1), texelFetch(_Objects, object + 2));
#else
    int firstBone = int(texelFetch(_Objects, object + 3).x);
    mat3x4 sum = mat3x4(0.0);
    for (int i = 0; i < 4; i++)
    {
        if (aWeights[i] == 0.0) continue;
        int bone = (firstBone + aBones[i]) * 3;
        sum += aWeights[i] * mat3x4(texelFetch(_Bones, bone), texelFetch(_Bones, bone + 1), texelFetch(_Bones, bone + 2));
    }
    return sum;
#endif
}

// The vertex as its object, or the object's bones, place it.
Vertex ReadVertex()
{
    int object = (_FirstObject + gl_InstanceID) * 4;
    mat3x4 matrix = ObjectMatrix(object);

    // The rows' cross products turn normals rightly also where an object is stretched or mirrored.
    vec3 x = matrix[0].xyz, y = matrix[1].xyz, z = matrix[2].xyz;
    vec3 nx = cross(y, z);
    vec3 normal = vec3(dot(nx, aNormal), dot(cross(z, x), aNormal), dot(cross(x, y), aNormal)) * sign(dot(x, nx));

    Vertex v;
    v.position = vec4(aPosition, 1.0) * matrix;
    v.normal = normalize(normal);
    v.tangent = vec4(normalize(vec4(aTangent.xyz, 0.0) * matrix), aTangent.w);
    v.color = aColor;
    v.coord = aCoord0;
#ifdef FOG
    vFog = vec4(AirColor(normalize(v.position - _CameraPosition.xyz)), FogAmount(v.position));
#endif
#ifdef SHADOWS
    // A step along the normal keeps a surface out of its own shadow. Bodies step towards the light, past what they hold
    // and wear, so that no spear draws a line across a face.
#ifdef SKINNED
    vec3 above = _LightPosition[0].xyz * 0.6;
#else
    vec3 above = v.normal * (_ShadowStep.x * 2.0);
#endif
    vShadowPlace = (_ShadowMatrix * vec4(v.position + above, 1.0)).xyz;
#endif
#ifdef LIGHT_MAP
    vec4 lightMap = texelFetch(_Objects, object + 3);
    vLightMap = aCoord1 * lightMap.xy + lightMap.zw;
#endif
    return v;
}

vec4 ToClip(vec3 world)
{
    return _ViewProjection * vec4(world, 1.0);
}

// Whoever works out light at the vertices leaves it to the pixels how much of the sun gets there.
float SunReaches()
{
    return 1.0;
}

#else

uniform int _Layer;
uniform sampler2D _LightMap;
#ifdef SHADOWS
uniform sampler2DShadow _ShadowMap;
#endif

// Near lights have the numbers from FirstNearLight() up to LightCount().
int FirstNearLight()
{
    return int(_LightCount.y);
}

int LightCount()
{
    return int(_LightCount.x);
}

// The colour fades towards the end of the light's range, and is black where it leaves out the object's layer.
vec3 NearLight(int i, vec3 world, out vec3 direction)
{
    vec3 toLight = _LightPosition[i].xyz - world;
    float range = _LightColor[i].w, distance = dot(toLight, toLight);
    direction = toLight * inversesqrt(max(distance, 0.0001));
    float left = max(1.0 - distance / (range * range), 0.0);
    return _LightColor[i].rgb * (left * left * float(_LightMask[i].x >> _Layer & 1));
}

// How much of the first sun reaches a place past everything solid: 1 for all of it.
float SunReaches()
{
#ifdef SHADOWS
    float pixel = _ShadowStep.y;
    vec2 place = vShadowPlace.xy, fromCenter = abs(place - 0.5);
    bool isFine = max(fromCenter.x, fromCenter.y) < 0.5 - pixel * 3.0;
    // The rim of the other part is empty, for places outside of it too.
    if (!isFine)
        place = clamp(place * _ShadowRest.xy + _ShadowRest.zw, pixel, 1.0 - pixel);
    place.x = (place.x + (isFine ? 0.0 : 1.0)) * 0.5;
#ifdef PROCESSOR
    float lit = texture(_ShadowMap, vec3(place, vShadowPlace.z));
#else
    // Two looks, each blurred by the texture unit, hide the map's pixels.
    vec2 beside = vec2(0.5, 0.7) * pixel * 0.7;
    float lit = texture(_ShadowMap, vec3(place + beside, vShadowPlace.z));
    lit = (lit + texture(_ShadowMap, vec3(place - beside, vShadowPlace.z))) * 0.5;
#endif
    return max(lit, 1.0 - _Suns[0].w);
#else
    return 1.0;
#endif
}

// A surface's own direction at a pixel. A processor takes it as it lies between the vertices: it is hardly shorter there.
vec3 Unit(vec3 normal)
{
#ifdef PROCESSOR
    return normal;
#else
    return normalize(normal);
#endif
}

// The colour in a direction of a ".cubemap": all that lies around a place, spread out like a map of the earth.
vec4 Around(sampler2D surroundings, vec3 direction)
{
    vec3 d = normalize(direction);
    vec2 place = 0.5 + vec2(atan(d.x, d.z) * 0.15915494, asin(clamp(d.y, -1.0, 1.0)) * 0.31830989);
    // The picture goes on at its sides, but not from above to below.
    float edge = 0.5 / float(textureSize(surroundings, 0).y);
    place.y = clamp(place.y, edge, 1.0 - edge);
    // Smaller versions of the picture would show a seam where its sides meet.
    return textureLod(surroundings, place, 0.0);
}

// For large faces: worked out at each pixel.
vec3 Fog(vec3 color, vec3 world)
{
#ifdef FOG
    return mix(color, AirColor(normalize(world - _CameraPosition.xyz)), FogAmount(world));
#else
    return color;
#endif
}

// Distance along the camera's view from a value of "_CameraDepthTexture".
float LinearDepth(float depth)
{
    float near = _CameraClip.x, far = _CameraClip.y;
    if (_CameraForward.w == 1.0) return mix(near, far, depth);
    return near * far / (far - depth * (far - near));
}

#endif
