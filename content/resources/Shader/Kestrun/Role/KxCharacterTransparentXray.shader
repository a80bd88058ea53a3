// Transparent parts of the player's own hero, such as veils and wings. They show as a silhouette behind walls, like the
// hero's body.
//
// Each pass begins with the settings of the first pass of the inherited shader, which only writes the depth. So the passes
// that draw something must switch the colour on again.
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
    PlaceOutline(1.0, _XrayPower);  // so that the hero's own body doesn't count as an object that hides the wings
}

fragment
void main()
{
    oColor = SilhouetteEdgeColor(_XrayCol, _XrayIntensity);
}

pass hidden
  color on
  test greater
  write off
  blend alpha

vertex
void main()
{
    PlaceVertex(1.0);
    SkipIfVisible();
}

fragment
void main()
{
    oColor = SilhouetteColor(_XrayCol);
}

pass depth
pass
  color on
  write off
  blend alpha
