// The hero, whom his player never loses behind walls and trees.
shader "Kestrun/Role/KxPlayer(Xray)"
from "Shader/Kestrun/Role/KxPlayer.shader"
queue 2090                              // before the others: who stands before him hides him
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
    PlaceHidden(0.2, _XrayPower);     // the ground in which a heel sinks hides nobody
}

fragment
void main()
{
    oColor = HiddenEdge(_XrayCol, _XrayIntensity);
}

pass hidden
  test greater
  write off
  blend alpha

vertex
void main()
{
    Place(0.2);
    LeaveIfSeen();
}

fragment
void main()
{
    oColor = Hidden(_XrayCol);
}

pass
