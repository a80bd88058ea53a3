using Microsoft.CodeAnalysis;

namespace Analyzers;

/// <summary>A project's folders in their order.</summary>
internal sealed class Folders(string root, string[] order)
{
    public string NameAt(int place) => order[place];

    /// <summary>The project's folder in which a file lies; null for files elsewhere.</summary>
    public string? NameOf(SyntaxTree tree)
    {
        if (!tree.FilePath.StartsWith(root, StringComparison.Ordinal))
            return null;
        string path = tree.FilePath.Substring(root.Length).Replace('\\', '/');
        int slash = path.IndexOf('/');
        return slash < 0 ? null : path.Substring(0, slash);
    }

    /// <summary>-1 for a file outside these folders.</summary>
    public int PlaceOf(SyntaxTree tree) => Array.IndexOf(order, NameOf(tree));

    /// <summary>
    /// Where code finds what it names: a type begins in the first of its folders, and what is called without an object
    /// lies where it is written. -1 for all that belongs to an object, and for what comes from elsewhere.
    /// </summary>
    public int PlaceOf(ISymbol? symbol)
    {
        if (symbol is IMethodSymbol { ReducedFrom: { } extension })
            symbol = extension;
        if (symbol is not ITypeSymbol && symbol is not { IsStatic: true, ContainingType: not null })
            return -1;
        int first = -1;
        foreach (SyntaxReference part in symbol.OriginalDefinition.DeclaringSyntaxReferences)
        {
            int place = PlaceOf(part.SyntaxTree);
            first = first < 0 ? place : Math.Min(first, place);
        }
        return first;
    }
}
