/*
 * Compares each line of a syntax tree with a limit taken from that tree's own options, so the
 * limit can differ between files. Rule.Initialize calls Register, which hands Check to the
 * compiler; Check keeps no state between trees.
 */
using System.Collections.Immutable;
using System.Globalization;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Text;

namespace Analyzers;

/// <summary>
/// Reports lines that are longer than the <c>max_line_length</c> of <c>.editorconfig</c>, because editors only display
/// that limit.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class LineLength : Rule
{
    public const string ID = "KES005";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID, "Lines aren't too long", "This line has {0} characters, but the limit is {1}: break it, or give a part of it a name");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) => context.RegisterSyntaxTreeAction(Check);

    private static void Check(SyntaxTreeAnalysisContext context)
    {
        AnalyzerConfigOptions options = context.Options.AnalyzerConfigOptionsProvider.GetOptions(context.Tree);
        // NumberStyles.None accepts digits only, so a missing setting, "off" or "-1" turns the
        // check off for this tree.
        if (!options.TryGetValue("max_line_length", out string? setting) ||
            !int.TryParse(setting, NumberStyles.None, CultureInfo.InvariantCulture, out int maxLength))
            return;
        // Span leaves out the line break. With a limit of 120, a line of 125 characters is marked
        // on its last 5.
        foreach (TextLine line in context.Tree.GetText(context.CancellationToken).Lines)
            if (line.Span.Length > maxLength)
                context.ReportDiagnostic(Diagnostic.Create(
                    mRule, context.Tree.GetLocation(TextSpan.FromBounds(line.Start + maxLength, line.End)),
                    line.Span.Length, maxLength));
    }
}
