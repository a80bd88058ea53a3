using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>
/// Keeps the folders of a project in the order that its property <c>FolderOrder</c> gives: code names only what lies in
/// its own folder or in one before it. Objects that it is handed, or finds in the context, may come from anywhere.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class FolderOrder : Rule
{
    public const string ID = "KES002";
    public const string UNKNOWN_FOLDER_ID = "KES003";

    private static readonly DiagnosticDescriptor mUpwards = Describe(
        ID,
        "Folders build on those before them",
        "{0} lies in {1}/, which builds on {2}/: let it be handed in, raise an event, or ask a field of GlobalContext");

    private static readonly DiagnosticDescriptor mUnknownFolder = Describe(
        UNKNOWN_FOLDER_ID,
        "Every folder has its place",
        "Give {0}/ its place among the folders, in FolderOrder in the project's file");

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mUpwards, mUnknownFolder];

    protected override void Register(AnalysisContext context) =>
        context.RegisterCompilationStartAction(Begin);

    private static void Begin(CompilationStartAnalysisContext context)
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
        if (folders.NameOf(context.Tree) is { } folder && folders.PlaceOf(context.Tree) < 0)
            context.ReportDiagnostic(Diagnostic.Create(mUnknownFolder, context.Tree.GetLocation(default), folder));
    }

    private static void CheckName(SyntaxNodeAnalysisContext context, Folders folders, NameIndex names)
    {
        var name = (SimpleNameSyntax)context.Node;
        int here = folders.PlaceOf(name.SyntaxTree);
        if (here < 0 || names.LastPlaceOf(name.Identifier.ValueText) <= here || name.IsPartOfStructuredTrivia())
            return;
        ISymbol? symbol = context.SemanticModel.GetSymbolInfo(name, context.CancellationToken).Symbol;
        int there = folders.PlaceOf(symbol);
        if (there <= here || IsSaidBefore(symbol!, name, folders, here))
            return;
        if (IsInContext(context.Compilation, symbol!, name))
            return;
        context.ReportDiagnostic(Diagnostic.Create(
            mUpwards, name.GetLocation(), name.Identifier.ValueText, folders.NameAt(there), folders.NameAt(here)));
    }

    /// <summary>In <c>Type.Member</c> the type says it all.</summary>
    private static bool IsSaidBefore(ISymbol symbol, SimpleNameSyntax name, Folders folders, int here) =>
        symbol is not ITypeSymbol and not IMethodSymbol { ReducedFrom: not null } &&
        name.Parent is MemberAccessExpressionSyntax access && access.Name == name &&
        folders.PlaceOf(symbol.ContainingType) > here;

    /// <summary>
    /// Whoever asks a manager out of the context may name its class for that, but not call what is the class's own.
    /// </summary>
    private static bool IsInContext(Compilation compilation, ISymbol symbol, SimpleNameSyntax name) =>
        symbol is ITypeSymbol &&
        name.Parent is not MemberAccessExpressionSyntax and not ObjectCreationExpressionSyntax &&
        compilation.GetTypeByMetadataName("Kestrun.GlobalContext") is { } context &&
        context.GetMembers().Any(
            member => member is IFieldSymbol field && SymbolEqualityComparer.Default.Equals(field.Type, symbol));
}
