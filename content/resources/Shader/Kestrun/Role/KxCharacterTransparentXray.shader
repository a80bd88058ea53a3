// The hero's own veils and wings, which are found behind walls like he himself.
shader "Kestrun/Role/KxCharacter(TransparentXray)"
from "Shader/Kestrun/Role/KxCharacterTransparent.shader"
property color _XrayCol 0DD1ED80
property float _XrayPower 2
property float _XrayIntensity 10
pass hidden
  color on
  test greater
  write off

vertex
void main()
{
    Place(0.2);     // the ground in which a heel sinks hides nobody
}

fragment
void main()
{
    oColor = Hidden(_XrayCol, _XrayPower, _XrayIntensity);
}

pass depth
pass
  color on
  write off
  blend alpha
