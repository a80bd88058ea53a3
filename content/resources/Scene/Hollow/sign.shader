// Signs on stones, which shine by themselves. Their brightness changes slowly, with a different phase for each sign.
shader "Kestrun/Scene/Sign"
from "Scene/Hollow/rock.shader"
property float _Breath 0.12
pass

vertex
void main()
{
    PlaceStone();
    vColor.rgb *= 1.0 + _Breath * sin(_Time.x * 1.3 + dot(floor(vWorld.xz), vec2(1.7, 2.3)));
}

fragment
void main()
{
    oColor = vec4(Fog(vColor.rgb), 1.0);
#ifdef DITHER
    oColor.a = vOpacity;
#endif
}
