// The colours that something is painted with, whatever the light.
shader "Kestrun/Common/Texture"
from "Engine/Unlit"
