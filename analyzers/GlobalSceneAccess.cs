/*
 * Compares the text of each member access with two fixed names, without asking the semantic model.
 * It doesn't look at folders itself, so where it applies depends wholly on the severity configured
 * for its ID.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>
/// Reports code that uses the client's global scene instead of the scene that it received. <c>.editorconfig</c> sets
/// the folders in which this is forbidden.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class GlobalSceneAccess : Rule
{
    public const string ID = "KES004";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Use the scene that was passed on",
        "Use the scene that this object has received: there may be several scenes");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) =>
        context.RegisterSyntaxNodeAction(Check, SyntaxKind.SimpleMemberAccessExpression);

    private static void Check(SyntaxNodeAnalysisContext context)
    {
        var access = (MemberAccessExpressionSyntax)context.Node;
        // In GlobalContext.sceneManager.Name the outer access has another access as its owner and
        // is skipped. The inner one matches, so the code gets one warning.
        if (access.Expression is not IdentifierNameSyntax owner)
            return;
        string member = $"{owner.Identifier.ValueText}.{access.Name.Identifier.ValueText}";
        // Renaming either class or member in the client means changing these texts too, or the
        // rule no longer finds them.
        if (member is "GlobalContext.sceneManager" or "SceneManager.Instance")
            context.ReportDiagnostic(Diagnostic.Create(mRule, access.GetLocation()));
    }
}
