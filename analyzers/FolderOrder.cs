using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>
/// Reports code that uses a type from a later folder. The project's property <c>FolderOrder</c> lists its folders in
/// order, and code may only name what is in its own folder or in an earlier one. Objects that code receives as
/// arguments or gets from the context may come from any folder.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class FolderOrder : Rule
{
    public const string ID = "KES002";
    public const string UNKNOWN_FOLDER_ID = "KES003";

    private static readonly DiagnosticDescriptor mWrongOrder = Describe(
        ID,
        "Folders only use earlier folders",
        "{0} is in {1}/, which comes after {2}/: receive it as an argument, raise an event, or use a field of GlobalContext");

    private static readonly DiagnosticDescriptor mUnknownFolder = Describe(
        UNKNOWN_FOLDER_ID,
        "Every folder has a position in the order",
        "Add {0}/ to the property FolderOrder of the project's file");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mWrongOrder, mUnknownFolder];

    protected override void Register(AnalysisContext context) =>
        context.RegisterCompilationStartAction(OnCompilationStart);

    private static void OnCompilationStart(CompilationStartAnalysisContext context)
    {
        AnalyzerConfigOptions options = context.Options.AnalyzerConfigOptionsProvider.GlobalOptions;
        if (!options.TryGetValue("build_property.FolderOrder", out string? order) || order.Length == 0 ||
            !options.TryGetValue("build_property.ProjectDir", out string? root))
            return;
        var folders = new Folders(root, order.Split([' '], StringSplitOptions.RemoveEmptyEntries));
        var names = new NameIndex(context.Compilation, folders, context.CancellationToken);
        context.RegisterSyntaxTreeAction(tree => CheckFolder(tree, folders));
        context.RegisterSyntaxNodeAction(
            name => CheckName(name, folders, names), SyntaxKind.IdentifierName, SyntaxKind.GenericName);
    }

    private static void CheckFolder(SyntaxTreeAnalysisContext context, Folders folders)
    {
        if (folders.FindFolder(context.Tree) is { } folder && folders.GetPosition(context.Tree) < 0)
            context.ReportDiagnostic(Diagnostic.Create(mUnknownFolder, context.Tree.GetLocation(default), folder));
    }

    private static void CheckName(SyntaxNodeAnalysisContext context, Folders folders, NameIndex names)
    {
        var name = (SimpleNameSyntax)context.Node;
        int ownPosition = folders.GetPosition(name.SyntaxTree);
        if (ownPosition < 0 || names.GetLastPosition(name.Identifier.ValueText) <= ownPosition)
            return;
        // Comments may name everything.
        if (name.IsPartOfStructuredTrivia())
            return;

        ISymbol? symbol = context.SemanticModel.GetSymbolInfo(name, context.CancellationToken).Symbol;
        int usedPosition = folders.GetPosition(symbol);
        if (usedPosition <= ownPosition || IsReportedWithType(symbol!, name, folders, ownPosition))
            return;
        if (IsUsedThroughContext(context.Compilation, symbol!, name))
            return;
        context.ReportDiagnostic(Diagnostic.Create(
            mWrongOrder, name.GetLocation(), name.Identifier.ValueText, folders.GetName(usedPosition), folders.GetName(ownPosition)));
    }

    /// <summary>
    /// True for <c>Type.Member</c> if the type is reported already, so that there is one warning instead of two.
    /// </summary>
    private static bool IsReportedWithType(ISymbol symbol, SimpleNameSyntax name, Folders folders, int ownPosition) =>
        symbol is not ITypeSymbol and not IMethodSymbol { ReducedFrom: not null } &&
        name.Parent is MemberAccessExpressionSyntax access && access.Name == name &&
        folders.GetPosition(symbol.ContainingType) > ownPosition;

    /// <summary>
    /// True if a class is named only to use its instance from a field of <c>GlobalContext</c>. Static members and
    /// constructors of that class are still reported.
    /// </summary>
    private static bool IsUsedThroughContext(Compilation compilation, ISymbol symbol, SimpleNameSyntax name) =>
        symbol is ITypeSymbol &&
        name.Parent is not MemberAccessExpressionSyntax and not ObjectCreationExpressionSyntax &&
        compilation.GetTypeByMetadataName("Kestrun.GlobalContext") is { } context &&
        context.GetMembers().Any(
            member => member is IFieldSymbol field && SymbolEqualityComparer.Default.Equals(field.Type, symbol));
}
