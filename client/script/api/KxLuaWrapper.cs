namespace Kestrun;

/// <summary>What scripts can do in the world: with entities, the hero, the camera and the sounds.</summary>
public static partial class KxLuaWrapper;
