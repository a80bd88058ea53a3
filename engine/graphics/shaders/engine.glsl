// Declarations and functions for all shaders that contain #include "engine". In a "shared" section, a "varying" value is
// written by the vertex section and read by the fragment section.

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
    vec4 _Dawn;             // xyz is the direction in which the horizon glows, w the strength of the glow
    vec4 _DawnColor;
    vec4 _LightCount;       // all lights, directional lights, 1 if the first light has a shadow map
    vec4 _LightPosition[MAX_LIGHTS];    // xyz; if w is 0, this is the direction towards a directional light
    vec4 _LightColor[MAX_LIGHTS];       // rgb is the colour times the intensity, w the range
    ivec4 _LightMask[MAX_LIGHTS];       // x has a bit for each layer on which the light shines
    mat4 _ShadowMatrix;                 // from world space to the fine part of the shadow map, which is its left half
    vec4 _ShadowRest;                   // from the fine to the coarse part of the shadow map: scale, offset
    vec4 _ShadowStep;                   // the width of a pixel in the fine part: in metres, and as a fraction of the part
};

// Returns the direction from a point to the camera.
vec3 ToCamera(vec3 world)
{
    return _CameraForward.w == 1.0 ? -_CameraForward.xyz : normalize(_CameraPosition.xyz - world);
}

// Returns the colour of the fog in a direction. It is mixed with the colour of the glow near the sun.
vec3 AirColor(vec3 direction)
{
    float facing = max(dot(direction, _Dawn.xyz), 0.0);
    facing *= facing;
    return mix(_FogColor.rgb, _DawnColor.rgb, facing * facing * _Dawn.w);
}

// Returns the share of the fog in the colour of a point: 0 at the camera, and the alpha of the fog's colour far away.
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
varying vec4 vFog;      // the colour of the fog between the camera and the vertex, and its share
#endif
#ifdef LIGHT_MAP
varying vec2 vLightMap;
#endif
#ifdef SHADOWS
varying vec3 vShadowCoord;
#endif

// The first two directional lights that shine on the object's layer: the direction towards each light, and its colour. A
// missing light is black. The w of the first direction is 1 if the shadow map belongs to this light.
uniform vec4 _Suns[4];

// Adds fog to a colour. The fog is computed for each vertex, which is accurate enough if the vertices are close together.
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

uniform samplerBuffer _Objects;     // four vectors for each object: world matrix, then area in the light map or first bone
uniform samplerBuffer _Bones;       // three vectors for each bone: its matrix
uniform int _FirstObject;

struct Vertex
{
    vec3 position;      // position, normal and tangent are in world space
    vec3 normal;
    vec4 tangent;
    vec4 color;
    vec2 coord;
};

// Returns the matrix from the mesh's space to world space. Multiply it from the left: vec4(p, 1) * matrix.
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

// Returns the current vertex, moved by its object's transform or by its bones.
Vertex ReadVertex()
{
    int object = (_FirstObject + gl_InstanceID) * 4;
    mat3x4 matrix = ObjectMatrix(object);

    // The cross products of the rows rotate normals correctly even if the object is stretched or mirrored.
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
    // Read the shadow map a little above the surface, because the surface would otherwise cast a shadow on itself. For
    // characters, read it closer to the light, so that their weapons and clothes cast no shadows on them.
#ifdef SKINNED
    vec3 above = _LightPosition[0].xyz * 0.6;
#else
    vec3 above = v.normal * (_ShadowStep.x * 2.0);
#endif
    vShadowCoord = (_ShadowMatrix * vec4(v.position + above, 1.0)).xyz;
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

// In the vertex section, all sunlight reaches every point. The fragment section subtracts the shadows.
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

// Point lights have the numbers from FirstNearLight() up to, but not including, LightCount().
int FirstNearLight()
{
    return int(_LightCount.y);
}

int LightCount()
{
    return int(_LightCount.x);
}

// Returns the colour of a point light at a position, and the direction towards the light. The colour becomes black at the
// end of the light's range. It is also black if the light doesn't shine on the object's layer.
vec3 NearLight(int i, vec3 world, out vec3 direction)
{
    vec3 toLight = _LightPosition[i].xyz - world;
    float range = _LightColor[i].w, squaredDistance = dot(toLight, toLight);
    direction = toLight * inversesqrt(max(squaredDistance, 0.0001));
    float fade = max(1.0 - squaredDistance / (range * range), 0.0);
    return _LightColor[i].rgb * (fade * fade * float(_LightMask[i].x >> _Layer & 1));
}

// Returns how much light of the first directional light reaches the pixel: 1 without a shadow, 0 in full shadow.
float SunReaches()
{
#ifdef SHADOWS
    float pixel = _ShadowStep.y;
    vec2 coord = vShadowCoord.xy, fromCenter = abs(coord - 0.5);
    bool isFine = max(fromCenter.x, fromCenter.y) < 0.5 - pixel * 3.0;
    // Outside the fine part, read the coarse part. Points outside both parts read its border, which has no shadows.
    if (!isFine)
        coord = clamp(coord * _ShadowRest.xy + _ShadowRest.zw, pixel, 1.0 - pixel);
    coord.x = (coord.x + (isFine ? 0.0 : 1.0)) * 0.5;
#ifdef PROCESSOR
    float lit = texture(_ShadowMap, vec3(coord, vShadowCoord.z));
#else
    // Read the map twice and use the average, so that its pixels aren't visible.
    vec2 beside = vec2(0.5, 0.7) * pixel * 0.7;
    float lit = texture(_ShadowMap, vec3(coord + beside, vShadowCoord.z));
    lit = (lit + texture(_ShadowMap, vec3(coord - beside, vShadowCoord.z))) * 0.5;
#endif
    return max(lit, 1.0 - _Suns[0].w);
#else
    return 1.0;
#endif
}

// Returns a normal with length 1. Software rendering skips this, because normals between vertices are hardly shorter.
vec3 UnitNormal(vec3 normal)
{
#ifdef PROCESSOR
    return normal;
#else
    return normalize(normal);
#endif
}

// Returns the colour of a ".cubemap" in a direction. This is a panorama in all directions, arranged like a map of the
// world.
vec4 SamplePanorama(sampler2D surroundings, vec3 direction)
{
    vec3 d = normalize(direction);
    vec2 coord = 0.5 + vec2(atan(d.x, d.z) * 0.15915494, asin(clamp(d.y, -1.0, 1.0)) * 0.31830989);
    // The left and right edge of the image belong together, but not the upper and lower one.
    float edge = 0.5 / float(textureSize(surroundings, 0).y);
    coord.y = clamp(coord.y, edge, 1.0 - edge);
    // Don't use mipmaps, because they would show a seam where the left and right edge meet.
    return textureLod(surroundings, coord, 0.0);
}

// Adds fog to a colour. The fog is computed for each pixel, for large triangles.
vec3 Fog(vec3 color, vec3 world)
{
#ifdef FOG
    return mix(color, AirColor(normalize(world - _CameraPosition.xyz)), FogAmount(world));
#else
    return color;
#endif
}

// Converts a value of "_CameraDepthTexture" to the distance in front of the camera, in metres.
float LinearDepth(float depth)
{
    float near = _CameraClip.x, far = _CameraClip.y;
    if (_CameraForward.w == 1.0) return mix(near, far, depth);
    return near * far / (far - depth * (far - near));
}

#endif
