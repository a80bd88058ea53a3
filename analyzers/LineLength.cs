using System.Collections.Immutable;
using System.Globalization;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Text;

namespace Analyzers;

/// <summary>
/// Finds lines longer than the <c>max_line_length</c> of <c>.editorconfig</c>, which editors only draw a line for.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class LineLength : Rule
{
    public const string ID = "KES005";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID, "Lines fit a screen", "This line has {0} characters: break it before {1}, or give a part of it a name");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) => context.RegisterSyntaxTreeAction(Check);

    private static void Check(SyntaxTreeAnalysisContext context)
    {
        AnalyzerConfigOptions options = context.Options.AnalyzerConfigOptionsProvider.GetOptions(context.Tree);
        if (!options.TryGetValue("max_line_length", out string? wanted) ||
            !int.TryParse(wanted, NumberStyles.None, CultureInfo.InvariantCulture, out int most))
            return;
        foreach (TextLine line in context.Tree.GetText(context.CancellationToken).Lines)
            if (line.Span.Length > most)
                context.ReportDiagnostic(Diagnostic.Create(
                    mRule, context.Tree.GetLocation(TextSpan.FromBounds(line.Start + most, line.End)),
                    line.Span.Length, most));
    }
}
