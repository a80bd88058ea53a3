namespace Engine;

/// <summary>What is taken to the nearest pixel: nothing, the mesh as a whole, or each of its corners.</summary>
internal enum PixelSnap { None, Whole, Corners }
