using System.Collections.Immutable;
using System.Diagnostics.CodeAnalysis;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers.Tests;

/// <summary>Compiles a few files as a project with its own properties, and tells what a rule finds in them.</summary>
internal static class Compiler
{
    private const string ROOT = "/project/";

    private static readonly MetadataReference[] mLibraries =
    [
        .. ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator)
            .Where(path => Path.GetFileName(path) is "System.Runtime.dll" or "System.Private.CoreLib.dll")
            .Select(path => MetadataReference.CreateFromFile(path)),
    ];

    /// <returns>What was found, as "file:line text", by file and line.</returns>
    public static async Task<string[]> Find(
        DiagnosticAnalyzer analyzer, Dictionary<string, string> properties, params (string File, string Code)[] files)
    {
        var compilation = CSharpCompilation.Create("project",
            files.Select(file => CSharpSyntaxTree.ParseText(file.Code, path: ROOT + file.File)), mLibraries,
            new CSharpCompilationOptions(
                OutputKind.DynamicallyLinkedLibrary, nullableContextOptions: NullableContextOptions.Enable));
        Assert.Empty(compilation.GetDiagnostics().Where(found => found.Severity == DiagnosticSeverity.Error));

        properties["build_property.ProjectDir"] = ROOT;
        var options = new AnalyzerOptions([], new Properties(new Values(properties)));
        var found = await compilation.WithAnalyzers([analyzer], options).GetAnalyzerDiagnosticsAsync();
        return [.. found.Select(Describe).Order()];
    }

    private static string Describe(Diagnostic found)
    {
        FileLinePositionSpan place = found.Location.GetLineSpan();
        return $"{place.Path[ROOT.Length..]}:{place.StartLinePosition.Line + 1} {found.Id} {found.GetMessage()}";
    }

    private sealed class Properties(AnalyzerConfigOptions values) : AnalyzerConfigOptionsProvider
    {
        public override AnalyzerConfigOptions GlobalOptions => values;
        public override AnalyzerConfigOptions GetOptions(SyntaxTree tree) => values;
        public override AnalyzerConfigOptions GetOptions(AdditionalText textFile) => values;
    }

    private sealed class Values(Dictionary<string, string> values) : AnalyzerConfigOptions
    {
        public override bool TryGetValue(string key, [NotNullWhen(true)] out string? value) =>
            values.TryGetValue(key, out value);
    }
}
