// The hollow's floor and the stones on it. The evening sun shines on all of them, and the hero's lantern on those near
// the hero. The light of the lantern comes from the shader for characters, so this one inherits from it.
shader "Kestrun/Scene/Rock"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property float _Dither 1                // the opacity of a stone that fades out
property float _Blend 0
property float _Bars 0                  // how dark the shadow of the bars is; they stand while the hero fights
keyword DITHER SUNLESS
tag SunInAlpha true                     // alpha is 0 where the evening sun never shines, and about half where it shines between the bars
pass
  cull back
  blend _Blend

shared
#include "look"
#ifdef DITHER
varying float vOpacity;
#endif
// All points of a triangle have the same normal. Therefore these values are the same for the whole triangle: the
// ambient light, the light of the evening sun, and the distance between the triangle's plane and the hero's lantern,
// which is negative if the lantern is behind the triangle.
flat varying vec3 vSkyLight, vSunLight;
flat varying float vLanternDistance;

#ifdef VERTEX
// Sets the position of a vertex. With the keyword DITHER, it also computes the opacity from the position of the whole
// object, so that a stone and everything attached to it fade out together. From 2.9 m to 1.9 m before the camera, a stone
// becomes invisible.
void PlaceStone()
{
    PlaceVertex(0.0);
#ifdef DITHER
    mat3x4 matrix = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vOpacity = FadeAlpha(_Dither * clamp(distance(_CameraPosition.xz, vec2(matrix[0].w, matrix[2].w)) - 1.9, 0.0, 1.0));
    if (vOpacity == 0.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);      // outside the image, so that nothing is drawn
#endif
}
#endif

vertex
void main()
{
    PlaceStone();
    vSkyLight = SkyLight(vNormal);
    vSunLight = _Suns[1].rgb * (LightSteps(dot(vNormal, _Suns[0].xyz)) * (vColor.a < 0.9 ? 1.0 - _Bars : 1.0));
    vLanternDistance = dot(vNormal, _HeroLightPos.xyz - vWorld);
}

fragment
void main()
{
    vec3 light = vSkyLight + NearLights(vWorld, vNormal);
#ifndef SUNLESS
    light += vSunLight * SunReaches();
#endif
#ifdef HERO_POINT_LIGHT
    // Surfaces that face away from the lantern also get some light, as if other rocks reflected it. Otherwise they
    // would stay dark beside bright ones.
    light += HeroLight(vLanternDistance, -1.0, 0.9);
#endif
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
#ifdef DITHER
    oColor.a = vOpacity;
#endif
}
