namespace Engine;

/// <summary>
/// Decides whether an <see cref="AnimationPlayer"/> always moves its objects, or only while a camera sees them. The
/// time of its clips advances in both cases.
/// </summary>
public enum AnimationCulling { Always, WhenVisible }
