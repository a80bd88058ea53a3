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
public sealed class OwnScene : DiagnosticAnalyzer
{
    public const string ID = "KES004";

    private static readonly DiagnosticDescriptor mRule = new(
        ID,
        "Who lives in a scene asks his own",
        "Ask the scene that was handed over: there may be several",
        "Structure",
        DiagnosticSeverity.Warning,
        isEnabledByDefault: true);

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    public override void Initialize(AnalysisContext context)
    {
        context.EnableConcurrentExecution();
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        context.RegisterSyntaxNodeAction(Check, SyntaxKind.SimpleMemberAccessExpression);
    }

    private static void Check(SyntaxNodeAnalysisContext context)
    {
        var access = (MemberAccessExpressionSyntax)context.Node;
        bool isScene = access is
            { Name.Identifier.ValueText: "sceneManager", Expression: IdentifierNameSyntax { Identifier.ValueText: "GlobalContext" } }
            or { Name.Identifier.ValueText: "Instance", Expression: IdentifierNameSyntax { Identifier.ValueText: "SceneManager" } };
        if (isScene)
            context.ReportDiagnostic(Diagnostic.Create(mRule, access.GetLocation()));
    }
}
