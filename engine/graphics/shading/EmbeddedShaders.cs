namespace Engine;

/// <summary>The shader files that come with the engine.</summary>
internal static class EmbeddedShaders
{
    private const string FOLDER = "shaders/";
    private const string EXTENSION = ".shader";

    private static readonly Dictionary<string, string?> mIncludes = [];

    /// <summary>What <c>#include "engine"</c> stands for; null when there is nothing of that name.</summary>
    public static string? Include(string name)
    {
        if (!mIncludes.TryGetValue(name, out string? text))
            mIncludes[name] = text = Text(name + ".glsl");
        return text;
    }

    public static IEnumerable<(string File, string Text)> All() =>
        from name in typeof(EmbeddedShaders).Assembly.GetManifestResourceNames()
        where name.StartsWith(FOLDER, StringComparison.Ordinal) && name.EndsWith(EXTENSION, StringComparison.Ordinal)
        select (name, Text(name[FOLDER.Length..])!);

    private static string? Text(string file)
    {
        using Stream? stream = typeof(EmbeddedShaders).Assembly.GetManifestResourceStream(FOLDER + file);
        return stream is null ? null : new StreamReader(stream).ReadToEnd();
    }
}
