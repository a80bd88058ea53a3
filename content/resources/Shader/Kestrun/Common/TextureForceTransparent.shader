// Whoever fades away, whatever he is made of.
shader "Kestrun/Common/TextureForceTransparent"
from "Shader/Kestrun/Role/KxCharacterTransparent.shader"
property float _Transparency 1          // 1 for all of him, 0 for nothing

fragment
void main()
{
    vec4 color = Seen(Body(Normal()));
    oColor = vec4(color.rgb, color.a * _Transparency);
}
