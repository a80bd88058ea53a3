namespace Engine;

/// <summary>The shader files that come with the engine.</summary>
internal static class EmbeddedShaders
{
    private const string FOLDER = "shaders/";
    private const string EXTENSION = ".shader";

    private static readonly Dictionary<string, string?> mIncludes = [];

    /// <summary>Returns the text that replaces <c>#include "engine"</c>; null if there is no file of this name.</summary>
    public static string? GetInclude(string name)
    {
        if (!mIncludes.TryGetValue(name, out string? text))
            mIncludes[name] = text = ReadText(name + ".glsl");
        return text;
    }

    public static IEnumerable<(string File, string Text)> ReadAll() =>
        from name in typeof(EmbeddedShaders).Assembly.GetManifestResourceNames()
        where name.StartsWith(FOLDER, StringComparison.Ordinal) && name.EndsWith(EXTENSION, StringComparison.Ordinal)
        select (name, ReadText(name[FOLDER.Length..])!);

    private static string? ReadText(string file)
    {
        using Stream? stream = typeof(EmbeddedShaders).Assembly.GetManifestResourceStream(FOLDER + file);
        return stream is null ? null : new StreamReader(stream).ReadToEnd();
    }
}
