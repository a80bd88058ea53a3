namespace Engine;

public static class EngineObjectExtensions
{
    /// <summary>
    /// A destroyed object as plain null, which <c>?.</c>, <c>??</c> and patterns notice:
    /// <c>thing.OrNull()?.Name</c>.
    /// </summary>
    public static T? OrNull<T>(this T? thing) where T : EngineObject => thing == null ? null : thing;
}
