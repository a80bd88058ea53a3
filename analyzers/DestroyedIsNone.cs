/*
 * Tests the operators ?., ?? and ??= and the null-like patterns by the static type of the value
 * they ask about. Register ties each syntax kind to a handler: the three operators meet in
 * CheckAsked, while patterns take their own way through CheckPattern. Both ways report only if
 * IsEngineObject accepts the type and IsOrNull finds no OrNull() call. The handlers keep no state
 * between calls, so the order in which nodes arrive doesn't matter.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Analyzers;

/// <summary>
/// Finds questions for null that a destroyed engine object answers wrongly. It equals null, but only <c>==</c> and
/// <c>!=</c> notice; <c>OrNull()</c> turns it into a real null, which all others notice too.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class DestroyedIsNone : Rule
{
    public const string ID = "KES001";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Destroyed is none",
        "\"{0}\" doesn't notice that an engine object was destroyed: ask with == null, or ask its OrNull()");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context)
    {
        context.RegisterSyntaxNodeAction(CheckAccess, SyntaxKind.ConditionalAccessExpression);
        context.RegisterSyntaxNodeAction(CheckCoalesce, SyntaxKind.CoalesceExpression);
        context.RegisterSyntaxNodeAction(CheckAssignment, SyntaxKind.CoalesceAssignmentExpression);
        context.RegisterSyntaxNodeAction(CheckPattern, SyntaxKind.ConstantPattern, SyntaxKind.RecursivePattern);
    }

    /// <summary>
    /// A chain such as a?.b?.c holds one node for each operator, so a and b are both asked, each
    /// reported at its own operator. An access like a?[0] is the same kind of node and is also
    /// reported as "?.".
    /// </summary>
    private static void CheckAccess(SyntaxNodeAnalysisContext context)
    {
        var access = (ConditionalAccessExpressionSyntax)context.Node;
        CheckAsked(context, access.Expression, access.OperatorToken, "?.");
    }

    private static void CheckCoalesce(SyntaxNodeAnalysisContext context)
    {
        var coalesce = (BinaryExpressionSyntax)context.Node;
        CheckAsked(context, coalesce.Left, coalesce.OperatorToken, "??");
    }

    private static void CheckAssignment(SyntaxNodeAnalysisContext context)
    {
        var assignment = (AssignmentExpressionSyntax)context.Node;
        CheckAsked(context, assignment.Left, assignment.OperatorToken, "??=");
    }

    private static void CheckAsked(
        SyntaxNodeAnalysisContext context, ExpressionSyntax asked, SyntaxToken where, string question)
    {
        ITypeSymbol? type = context.SemanticModel.GetTypeInfo(asked, context.CancellationToken).Type;
        if (IsEngineObject(type) && !IsOrNull(context, asked))
            context.ReportDiagnostic(Diagnostic.Create(mRule, where.GetLocation(), question));
    }

    /// <summary><c>null</c>, and <c>{ … }</c> without a type, which is the same question turned round.</summary>
    private static void CheckPattern(SyntaxNodeAnalysisContext context)
    {
        // A pattern that names a type or has a positional part gives null here and is left alone.
        // Property parts make no difference: { Name: "x" } also counts as "is { }".
        string? question = context.Node switch
        {
            ConstantPatternSyntax { Expression.RawKind: (int)SyntaxKind.NullLiteralExpression } => "is null",
            RecursivePatternSyntax { Type: null, PositionalPatternClause: null } => "is { }",
            _ => null,
        };
        if (question is null)
            return;
        // InputType is the type of the value that reaches this pattern, so nested patterns work
        // too: for the null in { Target: null } it is the type of Target.
        var pattern = context.SemanticModel.GetOperation(context.Node, context.CancellationToken) as IPatternOperation;
        if (IsEngineObject(pattern?.InputType) && !IsOrNull(context, AskedBy(context.Node)))
            context.ReportDiagnostic(Diagnostic.Create(mRule, context.Node.GetLocation(), question));
    }

    /// <summary>What stands before "is", for a pattern that is asked of all of it.</summary>
    private static ExpressionSyntax? AskedBy(SyntaxNode pattern)
    {
        SyntaxNode? around = pattern.Parent;
        // For "thing.OrNull() is not null" this climbs from null over the "not" pattern to the
        // is-expression. Under a property pattern or a switch arm it stops at another node, and
        // the result is null.
        while (around is UnaryPatternSyntax or BinaryPatternSyntax or ParenthesizedPatternSyntax)
            around = around.Parent;
        return (around as IsPatternExpressionSyntax)?.Expression;
    }

    /// <summary><c>thing.OrNull()</c>, or a property that says no more than this.</summary>
    private static bool IsOrNull(SyntaxNodeAnalysisContext context, ExpressionSyntax? asked)
    {
        // A bare property name is replaced by the expression after its "=>". Without such a body,
        // or without source, asked becomes null and the answer is false. This happens once, so a
        // property that returns another property isn't followed.
        if (asked is IdentifierNameSyntax &&
            context.SemanticModel.GetSymbolInfo(asked, context.CancellationToken).Symbol is IPropertySymbol property)
        {
            SyntaxReference? source = property.DeclaringSyntaxReferences.FirstOrDefault();
            var declaration = source?.GetSyntax(context.CancellationToken) as PropertyDeclarationSyntax;
            asked = declaration?.ExpressionBody?.Expression;
        }
        return asked is InvocationExpressionSyntax
        {
            Expression: MemberAccessExpressionSyntax { Name.Identifier.ValueText: "OrNull" }
                or MemberBindingExpressionSyntax { Name.Identifier.ValueText: "OrNull" }
        };
    }

    private static bool IsEngineObject(ITypeSymbol? type)
    {
        // A type parameter has no useful base type, so its constraints decide, also through other
        // parameters, as in T : U where U : EngineObject.
        if (type is ITypeParameterSymbol parameter)
            return parameter.ConstraintTypes.Any(IsEngineObject);
        while (type is not null && type.Name != "EngineObject")
            type = type.BaseType;
        return type is { ContainingNamespace: { Name: "Engine", ContainingNamespace.IsGlobalNamespace: true } };
    }
}
