// Replaces the shaders of a character that fades out.
shader "Kestrun/Common/TextureForceTransparent"
from "Shader/Kestrun/Role/KxCharacterTransparent.shader"
property float _Transparency 1          // 1 opaque, 0 invisible

fragment
void main()
{
    vec4 color = FinalColor(BodyColor(Normal()));
    oColor = vec4(color.rgb, color.a * _Transparency);
}
