// The player's own hero. It shows as a silhouette behind walls and trees, so that the player always sees where it is.
shader "Kestrun/Role/KxPlayer(Xray)"
from "Shader/Kestrun/Role/KxPlayer.shader"
queue 2090                              // before the other characters, so that they hide the hero without a silhouette
property color _XrayCol 0DD1ED80
property float _XrayPower 2
property float _XrayIntensity 10
pass edge
  test greater
  write off
  blend alpha

vertex
void main()
{
    PlaceOutline(0.2, _XrayPower);  // so that ground into which a foot sinks a little doesn't count as an object that hides the hero
}

fragment
void main()
{
    oColor = SilhouetteEdgeColor(_XrayCol, _XrayIntensity);
}

pass hidden
  test greater
  write off
  blend alpha

vertex
void main()
{
    PlaceVertex(0.2);
    SkipIfVisible();
}

fragment
void main()
{
    oColor = SilhouetteColor(_XrayCol);
}

pass
