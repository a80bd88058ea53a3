namespace Engine;

/// <summary>What a clip does at its end: stops, begins again, or holds the last pose while time counts on.</summary>
public enum WrapMode { Once, Loop, ClampForever }
