/*
 * Decides for each null check that isn't == or != whether its operand is an engine object that
 * hasn't gone through OrNull(). The operator handlers only pick the operand and the token to mark,
 * then hand both to CheckOperand. CheckPattern has to find its operand itself: it takes the type
 * from the pattern's operation and the expression from GetMatchedExpression. IsEngineObject and
 * IsOrNullCall then give the verdict for operators and patterns alike, so a change to either
 * affects every check here.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Analyzers;

/// <summary>
/// Finds null checks that miss a destroyed engine object. Such an object equals null, but only <c>==</c> and <c>!=</c>
/// notice this. <c>OrNull()</c> turns it into a real null, which all other checks notice too.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class DestroyedObjectNullChecks : Rule
{
    public const string ID = "KES001";

    /// <summary>
    /// The placeholder {0} receives the check as text, such as "??" or "is null", from the method
    /// that reports.
    /// </summary>
    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Null checks must notice destroyed objects",
        "\"{0}\" doesn't notice that an engine object was destroyed: use == null, or call OrNull() first");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context)
    {
        context.RegisterSyntaxNodeAction(CheckAccess, SyntaxKind.ConditionalAccessExpression);
        context.RegisterSyntaxNodeAction(CheckCoalesce, SyntaxKind.CoalesceExpression);
        context.RegisterSyntaxNodeAction(CheckAssignment, SyntaxKind.CoalesceAssignmentExpression);
        // One handler serves both kinds, because a constant pattern asks for null and a recursive
        // one for its opposite. CheckPattern sorts out those that ask neither, such as "is 5".
        context.RegisterSyntaxNodeAction(CheckPattern, SyntaxKind.ConstantPattern, SyntaxKind.RecursivePattern);
    }

    private static void CheckAccess(SyntaxNodeAnalysisContext context)
    {
        var access = (ConditionalAccessExpressionSyntax)context.Node;
        CheckOperand(context, access.Expression, access.OperatorToken, "?.");
    }

    /// <summary>
    /// In a ?? b ?? c, which groups as a ?? (b ?? c), a and b are each the left side of a node and
    /// get checked. The last value is never tested for null, so its type doesn't matter.
    /// </summary>
    private static void CheckCoalesce(SyntaxNodeAnalysisContext context)
    {
        var coalesce = (BinaryExpressionSyntax)context.Node;
        CheckOperand(context, coalesce.Left, coalesce.OperatorToken, "??");
    }

    /// <summary>
    /// Only the left side is tested for null. A destroyed object there counts as present, so the
    /// assignment doesn't take place.
    /// </summary>
    private static void CheckAssignment(SyntaxNodeAnalysisContext context)
    {
        var assignment = (AssignmentExpressionSyntax)context.Node;
        CheckOperand(context, assignment.Left, assignment.OperatorToken, "??=");
    }

    private static void CheckOperand(
        SyntaxNodeAnalysisContext context, ExpressionSyntax operand, SyntaxToken operatorToken, string check)
    {
        // Type is the operand's own type, before any conversion to what the surrounding code
        // expects. It is null for an expression without a type, which IsEngineObject answers with
        // false.
        ITypeSymbol? type = context.SemanticModel.GetTypeInfo(operand, context.CancellationToken).Type;
        if (IsEngineObject(type) && !IsOrNullCall(context, operand))
            context.ReportDiagnostic(Diagnostic.Create(mRule, operatorToken.GetLocation(), check));
    }

    /// <summary>
    /// Checks the patterns <c>is null</c> and <c>is { … }</c> without a type, which means "is not null".
    /// </summary>
    private static void CheckPattern(SyntaxNodeAnalysisContext context)
    {
        string? check = context.Node switch
        {
            ConstantPatternSyntax { Expression.RawKind: (int)SyntaxKind.NullLiteralExpression } => "is null",
            RecursivePatternSyntax { Type: null, PositionalPatternClause: null } => "is { }",
            _ => null,
        };
        if (check is null)
            return;
        var pattern = context.SemanticModel.GetOperation(context.Node, context.CancellationToken) as IPatternOperation;
        // A null from GetMatchedExpression makes IsOrNullCall false, so a pattern inside a
        // property pattern or switch arm is judged by its type alone.
        if (IsEngineObject(pattern?.InputType) && !IsOrNullCall(context, GetMatchedExpression(context.Node)))
            context.ReportDiagnostic(Diagnostic.Create(mRule, context.Node.GetLocation(), check));
    }

    /// <summary>
    /// Returns the expression to the left of <c>is</c>, or null if the pattern is for a part of that expression only.
    /// </summary>
    private static ExpressionSyntax? GetMatchedExpression(SyntaxNode pattern)
    {
        SyntaxNode? parent = pattern.Parent;
        while (parent is UnaryPatternSyntax or BinaryPatternSyntax or ParenthesizedPatternSyntax)
            parent = parent.Parent;
        return (parent as IsPatternExpressionSyntax)?.Expression;
    }

    /// <summary>True for <c>value.OrNull()</c>, and for a property that returns only such a call.</summary>
    private static bool IsOrNullCall(SyntaxNodeAnalysisContext context, ExpressionSyntax? operand)
    {
        if (operand is IdentifierNameSyntax &&
            context.SemanticModel.GetSymbolInfo(operand, context.CancellationToken).Symbol is IPropertySymbol property)
        {
            // The first declaration is enough to find the body. A property from a referenced
            // assembly has no declaration in source, so operand ends up null and the property
            // counts as no OrNull() call.
            SyntaxReference? source = property.DeclaringSyntaxReferences.FirstOrDefault();
            var declaration = source?.GetSyntax(context.CancellationToken) as PropertyDeclarationSyntax;
            operand = declaration?.ExpressionBody?.Expression;
        }
        // Only the method's name is compared. The second form appears inside a chain: in
        // a?.OrNull()?.b, the operand of the second ?. is the call .OrNull(), which has no
        // receiver of its own.
        return operand is InvocationExpressionSyntax
        {
            Expression: MemberAccessExpressionSyntax { Name.Identifier.ValueText: "OrNull" }
                or MemberBindingExpressionSyntax { Name.Identifier.ValueText: "OrNull" }
        };
    }

    private static bool IsEngineObject(ITypeSymbol? type)
    {
        if (type is ITypeParameterSymbol parameter)
            return parameter.ConstraintTypes.Any(IsEngineObject);
        // The walk up the base types ends at the first one with this name, or at null for
        // interfaces and unrelated classes. The namespace is compared afterwards and must be
        // Engine directly below the global one, so an EngineObject from elsewhere doesn't count.
        while (type is not null && type.Name != "EngineObject")
            type = type.BaseType;
        return type is { ContainingNamespace: { Name: "Engine", ContainingNamespace.IsGlobalNamespace: true } };
    }
}
