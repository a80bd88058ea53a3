// Draws the colours of the texture, without light.
shader "Kestrun/Common/Texture"
from "Engine/Unlit"
