namespace Engine;

/// <summary>What is moved to the nearest whole pixel: nothing, the mesh as a whole, or each of its corners.</summary>
internal enum PixelSnap { None, Whole, Corners }
