using System.Runtime.CompilerServices;

namespace Engine.Tests;

/// <summary>The source files of the sample game: art, tables, scenes and scripts.</summary>
internal static class SampleContent
{
    public static string Folder { get; } = Path.GetFullPath(Path.Combine(GetSourceFile(), "../../../content"));

    private static string GetSourceFile([CallerFilePath] string path = "") => path;
}
