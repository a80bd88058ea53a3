using Microsoft.CodeAnalysis;

namespace Analyzers;

/// <summary>The folders of a project, in the order of its property <c>FolderOrder</c>.</summary>
internal sealed class Folders(string root, string[] order)
{
    public string GetName(int position) => order[position];

    /// <summary>
    /// Returns the project's top folder that contains a file; null for files outside the project or directly in it.
    /// </summary>
    public string? FindFolder(SyntaxTree tree)
    {
        if (!tree.FilePath.StartsWith(root, StringComparison.Ordinal))
            return null;
        string path = tree.FilePath.Substring(root.Length).Replace('\\', '/');
        int slash = path.IndexOf('/');
        return slash < 0 ? null : path.Substring(0, slash);
    }

    /// <summary>Returns the position of a file's folder in the order; -1 if the folder isn't in the list.</summary>
    public int GetPosition(SyntaxTree tree) => Array.IndexOf(order, FindFolder(tree));

    /// <summary>
    /// Returns the position of the folder that declares a type or a static member. For a type with parts in several
    /// folders the first one counts. Returns -1 for instance members and for symbols of other projects.
    /// </summary>
    public int GetPosition(ISymbol? symbol)
    {
        if (symbol is IMethodSymbol { ReducedFrom: { } extension })
            symbol = extension;
        if (symbol is not ITypeSymbol && symbol is not { IsStatic: true, ContainingType: not null })
            return -1;
        int first = -1;
        foreach (SyntaxReference part in symbol.OriginalDefinition.DeclaringSyntaxReferences)
        {
            int position = GetPosition(part.SyntaxTree);
            first = first < 0 ? position : Math.Min(first, position);
        }
        return first;
    }
}
