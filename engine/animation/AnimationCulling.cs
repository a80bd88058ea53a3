namespace Engine;

/// <summary>When a player moves its nodes. Time goes on in any case.</summary>
public enum AnimationCulling { Always, WhenVisible }
