// What fills the gate into the hollow: a vaulted way into the rock, with the cavern's light at its end, from where rings of it come.
shader "Kestrun/Scene/Veil"
from "Engine/Lit"
property color _Wall 2E4270
property color _Floor 56688F
property color _Light A6DCF4
property vector _Size 1.95 -1.42 16 0     // half the way's width, how high its floor lies, and how long it is
pass

shared
varying vec2 vPlace;
varying vec3 vWay;                  // from the camera to here, as the gate stands

vertex
void main()
{
    Vertex v = ReadVertex();
    vWorld = v.position;
    vPlace = aPosition.xy;
    mat3x4 place = ObjectMatrix((_FirstObject + gl_InstanceID) * 4);
    vec3 way = v.position - _CameraPosition.xyz;
    vWay = place[0].xyz * way.x + place[1].xyz * way.y + place[2].xyz * way.z;
#ifdef DITHER
    vSolid = Solid();
#endif
    gl_Position = ToClip(v.position);
}

fragment
#include "look"
out vec4 oColor;
void main()
{
    // How deep the view gets until it meets the vault or the floor.
    vec2 way = vWay.xy / abs(vWay.z);
    float steep = max(dot(way, way), 0.0001), along = dot(vPlace, way);
    float deep = (sqrt(along * along + steep * max(_Size.x * _Size.x - dot(vPlace, vPlace), 0.0)) - along) / steep;
    float down = way.y < -0.001 ? max((_Size.y - vPlace.y) / way.y, 0.0) : deep;
    vec3 color = down < deep ? _Floor.rgb : _Wall.rgb;
    deep = min(deep, down);
    // Hewn stones, one behind the other.
    float stone = fract(deep * 0.8);
    color *= 0.92 + 0.16 * fract(floor(deep * 0.8) * 0.37) - 0.3 * Ramp(0.08, 0.03, stone);
    float far = min(deep / _Size.z, 1.0), ring = Ramp(0.9, 1.0, sin(deep * 0.9 + _Time.x * 1.5));
    oColor = vec4(Fog(mix(color, _Light.rgb, min(far * 1.1 + 0.35 * ring, 1.0)), vWorld), 1.0);
#ifdef DITHER
    oColor.a = Left(vSolid);
#endif
}
