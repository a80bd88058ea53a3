// The hero's own veils and wings, which are found behind walls like he himself.
shader "Kestrun/Role/KxCharacter(TransparentXray)"
from "Shader/Kestrun/Role/KxCharacterTransparent.shader"
property color _XrayCol 0DD1ED80
property float _XrayPower 2
property float _XrayIntensity 10
pass edge
  color on
  test greater
  write off
  blend alpha

vertex
void main()
{
    PlaceHidden(1.0, _XrayPower);     // his own body hides no wings on his back
}

fragment
void main()
{
    oColor = HiddenEdge(_XrayCol, _XrayIntensity);
}

pass hidden
  color on
  test greater
  write off
  blend alpha

vertex
void main()
{
    Place(1.0);
    LeaveIfSeen();
}

fragment
void main()
{
    oColor = Hidden(_XrayCol);
}

pass depth
pass
  color on
  write off
  blend alpha
