using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>
/// Finds code that asks for the client's one scene. Where that is wrong, since whoever lives in a scene was given his,
/// <c>.editorconfig</c> says.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class OwnScene : Rule
{
    public const string ID = "KES004";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Who lives in a scene asks his own",
        "Ask the scene that was handed over: there may be several");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) =>
        context.RegisterSyntaxNodeAction(Check, SyntaxKind.SimpleMemberAccessExpression);

    private static void Check(SyntaxNodeAnalysisContext context)
    {
        var access = (MemberAccessExpressionSyntax)context.Node;
        if (access.Expression is IdentifierNameSyntax owner &&
            (owner.Identifier.ValueText, access.Name.Identifier.ValueText) is
                ("GlobalContext", "sceneManager") or ("SceneManager", "Instance"))
            context.ReportDiagnostic(Diagnostic.Create(mRule, access.GetLocation()));
    }
}
