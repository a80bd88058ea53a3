/*
 * Runs one analyzer on source texts in memory and turns its diagnostics into sorted lines that a
 * test can compare. GetWarnings compiles the texts, stops on compile errors, and passes the
 * properties to the analyzer through the two nested option classes.
 */
using System.Collections.Immutable;
using System.Diagnostics.CodeAnalysis;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers.Tests;

/// <summary>Compiles a few files as a project with its own properties, and returns the warnings of an analyzer.</summary>
internal static class Compiler
{
    /// <summary>
    /// Put before each file name when parsing and cut off again in Format, so that tests see only
    /// relative paths.
    /// </summary>
    private const string ROOT = "/project/";

    /// <summary>
    /// Taken from the runtime that runs the tests. Tested code can use only types from these two
    /// libraries; Enumerable from System.Linq, for example, would be a compile error.
    /// </summary>
    private static readonly MetadataReference[] mLibraries =
    [
        .. ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator)
            .Where(path => Path.GetFileName(path) is "System.Runtime.dll" or "System.Private.CoreLib.dll")
            .Select(path => MetadataReference.CreateFromFile(path)),
    ];

    /// <returns>The warnings in the form "file:line ID message", sorted.</returns>
    public static async Task<string[]> GetWarnings(
        DiagnosticAnalyzer analyzer, Dictionary<string, string> properties, params (string File, string Code)[] files)
    {
        var compilation = CSharpCompilation.Create("project",
            files.Select(file => CSharpSyntaxTree.ParseText(file.Code, path: ROOT + file.File)), mLibraries,
            new CSharpCompilationOptions(
                OutputKind.DynamicallyLinkedLibrary, nullableContextOptions: NullableContextOptions.Enable));
        // Code that doesn't compile fails the test here, before the analyzer runs on it; compiler
        // warnings are let through.
        Assert.Empty(compilation.GetDiagnostics().Where(diagnostic => diagnostic.Severity == DiagnosticSeverity.Error));

        // Written into the caller's dictionary, replacing any value it has for this key.
        properties["build_property.ProjectDir"] = ROOT;
        var options = new AnalyzerOptions([], new OptionsProvider(new Options(properties)));
        var warnings = await compilation.WithAnalyzers([analyzer], options).GetAnalyzerDiagnosticsAsync();
        return [.. warnings.Select(Format).Order()];
    }

    private static string Format(Diagnostic warning)
    {
        FileLinePositionSpan position = warning.Location.GetLineSpan();
        return $"{position.Path[ROOT.Length..]}:{position.StartLinePosition.Line + 1} {warning.Id} {warning.GetMessage()}";
    }

    /// <summary>Returns the same options for the project and for all files.</summary>
    private sealed class OptionsProvider(AnalyzerConfigOptions options) : AnalyzerConfigOptionsProvider
    {
        public override AnalyzerConfigOptions GlobalOptions => options;
        public override AnalyzerConfigOptions GetOptions(SyntaxTree tree) => options;
        public override AnalyzerConfigOptions GetOptions(AdditionalText textFile) => options;
    }

    private sealed class Options(Dictionary<string, string> values) : AnalyzerConfigOptions
    {
        /// <summary>
        /// A missing key gives false, and the dictionary's own comparer decides whether case
        /// matters.
        /// </summary>
        public override bool TryGetValue(string key, [NotNullWhen(true)] out string? value) =>
            values.TryGetValue(key, out value);
    }
}
