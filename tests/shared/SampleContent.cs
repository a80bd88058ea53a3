using System.Runtime.CompilerServices;

namespace Engine.Tests;

/// <summary>The sample game's files, as the project has them.</summary>
internal static class SampleContent
{
    public static string Folder { get; } = Path.GetFullPath(Path.Combine(ThisFile(), "../../../content"));

    private static string ThisFile([CallerFilePath] string path = "") => path;
}
