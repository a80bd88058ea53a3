// The shader of most objects. The colour is the vertex colour times a texture, in the light of look.glsl. The keyword RIM
// draws a line of light along the outline, for objects that should stand out. With the keyword DITHER, an object becomes
// transparent when "_Dither" is below 1 or when the camera comes near. This requires "_Blend" 1, and a queue after that of
// the objects behind it.
shader "Engine/Lit"
queue 2000
property texture _MainTex white
property color _Color FFFFFF
property color _RimColor 70685C
property float _RimWidth 0.5
property float _Cutoff 0.5
property float _Dither 1
property float _Cull 2
property float _Blend 0
keyword CUTOUT RIM DITHER PLAIN FACETS
pass
  cull _Cull
  blend _Blend

shared
#include "engine"
varying vec3 vWorld;
varying vec3 vNormal;
varying vec4 vColor;
varying vec2 vCoord;
#if defined FACETS || defined DITHER
#include "look"
#endif
#ifdef FACETS
varying vec3 vLit, vShaded;     // the finished colour in full sunlight, and in the shadow
#endif
#ifdef DITHER
varying float vOpacity;
#endif

#ifdef VERTEX
#ifdef DITHER
// Returns 1 for an opaque object. The value decreases to 0 when the camera comes near, so that an object around the camera
// is invisible.
float ObjectOpacity()
{
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    return _Dither * clamp(distance(_CameraPosition.xz, vec2(matrix[0].w, matrix[2].w)) - 1.9, 0.0, 1.0);
}
#endif

// Sets the position of a vertex and the values that the fragment section reads, except vLit and vShaded.
void PlaceVertex(Vertex v)
{
    vWorld = v.position;
    vNormal = v.normal;
    vColor = v.color * _Color;
    vCoord = v.coord * _MainTex_ST.xy + _MainTex_ST.zw;
#ifdef DITHER
    vOpacity = ObjectOpacity();
    if (FadeAlpha(vOpacity) == 0.0)
    {
        gl_Position = vec4(2.0, 2.0, 2.0, 1.0);     // outside the image, so that nothing is drawn
        return;
    }
#endif
    gl_Position = ToClip(v.position);
}
#elif defined FACETS
// Mixes the two colours from the vertex section, depending on how much sunlight reaches the pixel.
vec3 FacetColor()
{
    return mix(vShaded, vLit, SunReaches());
}
#endif

vertex
void main()
{
    Vertex v = ReadVertex();
    PlaceVertex(v);
#ifdef FACETS
    vLit = Fog(Soften(LitColor(vColor.rgb, v.position, v.normal, 1.0)));
    vShaded = Fog(Soften(LitColor(vColor.rgb, v.position, v.normal, 0.0)));
#endif
}

fragment
#include "look"
out vec4 oColor;
void main()
{
#if defined FACETS && defined PLAIN && !defined CUTOUT && !defined RIM
    oColor = vec4(FacetColor(), 1.0);
#else
    vec4 base = vColor;
#ifndef PLAIN
    base *= texture(_MainTex, vCoord);
#endif
#ifdef CUTOUT
    if (base.a < _Cutoff) discard;
#endif
    vec3 normal = UnitNormal(gl_FrontFacing ? vNormal : -vNormal);
    vec3 color = LitColor(base.rgb, vWorld, normal);
#ifdef RIM
    color += RimLight(vWorld, normal, _RimColor.rgb, _RimWidth);
#endif
    oColor = vec4(Fog(Soften(color)), 1.0);
#endif
#ifdef DITHER
    oColor.a = FadeAlpha(vOpacity);
#endif
}
