namespace Engine;

public static class EngineObjectExtensions
{
    /// <summary>
    /// Returns null for a destroyed object, so that <c>?.</c>, <c>??</c> and patterns work:
    /// <c>target.OrNull()?.Name</c>.
    /// </summary>
    public static T? OrNull<T>(this T? target) where T : EngineObject => target == null ? null : target;
}
