// The hollow's floor, and the stones that stand on it. The evening shines on all of them; the hero's lantern lights what is near him.
shader "Kestrun/Scene/Rock"
from "Shader/Kestrun/Role/KxCharacter.shader"
queue 2000
property float _Dither 1                // how much is left of a stone that fades
property float _Blend 0
property float _Bars 0                  // how much shade the bars throw, which stand while the hero fights
keyword DITHER SUNLESS
tag SunInAlpha true                     // 0 where the evening never gets, and half where it does between the bars
pass
  cull back
  blend _Blend

shared
#include "look"
#ifdef DITHER
varying float vSolid;
#endif
// Each triangle looks one way. So these are the same all over it: the light of the sky and of the evening's sun, and how far before it
// the hero's lantern hangs.
flat varying vec3 vSkyLight, vSunLight;
flat varying float vBefore;

#ifdef VERTEX
// Places a vertex; a stone fades whole, with all that hangs on it.
void Stand()
{
    Place(0.0);
#ifdef DITHER
    mat3x4 place = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vSolid = Left(_Dither * clamp(distance(_CameraPosition.xz, vec2(place[0].w, place[2].w)) - 1.9, 0.0, 1.0));
    if (vSolid == 0.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);      // beside the picture
#endif
}
#endif

vertex
void main()
{
    Stand();
    vSkyLight = SkyLight(vNormal);
    vSunLight = _Suns[1].rgb * (LightSteps(dot(vNormal, _Suns[0].xyz)) * (vColor.a < 0.9 ? 1.0 - _Bars : 1.0));
    vBefore = dot(vNormal, _HeroLightPos.xyz - vWorld);
}

fragment
void main()
{
    vec3 light = vSkyLight + NearLights(vWorld, vNormal);
#ifndef SUNLESS
    light += vSunLight * SunReaches();
#endif
#ifdef HERO_POINT_LIGHT
    // The rock around gives some of it back, so that no facet beside a bright one stays dark.
    light += HeroLight(vBefore, -1.0, 0.9);
#endif
    oColor = vec4(Fog(Soften(vColor.rgb * light)), 1.0);
#ifdef DITHER
    oColor.a = vSolid;
#endif
}
