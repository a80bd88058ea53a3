namespace Engine;

/// <summary>What a clip does at its end: it stops, starts again, or holds its last pose while its time counts on.</summary>
public enum WrapMode { Once, Loop, ClampForever }
