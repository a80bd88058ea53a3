/*
 * Walks the declarations of the compilation once, in the constructor, and keeps the highest folder
 * position for each name; after that the index is only read, through GetLastPosition. It knows
 * names, not symbols: things that share a name share one entry, so the answer may be later than
 * the folder of the one that is meant.
 */
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Analyzers;

/// <summary>
/// The last folder in which each name is declared. If a file uses a name whose last folder isn't later than the file's
/// own one, the use is allowed. This saves the slow search for the symbol.
/// </summary>
internal sealed class NameIndex
{
    private readonly Dictionary<string, int> mLastPositions = [];

    public NameIndex(Compilation compilation, Folders folders, CancellationToken cancellation)
    {
        foreach (SyntaxTree tree in compilation.SyntaxTrees)
        {
            int position = folders.GetPosition(tree);
            // A name that is declared only in such trees later gives -1, like an unknown one.
            if (position < 0)
                continue;
            // The filter decides which nodes are entered, not which are returned: a method is
            // seen, but its body and local variables aren't.
            foreach (SyntaxNode node in tree.GetRoot(cancellation).DescendantNodes(CanContainDeclarations))
            {
                switch (node)
                {
                    case BaseTypeDeclarationSyntax type:
                        Add(type.Identifier, position);
                        break;
                    case DelegateDeclarationSyntax type:
                        Add(type.Identifier, position);
                        break;
                    case MethodDeclarationSyntax method when method.Modifiers.Any(SyntaxKind.StaticKeyword):
                        Add(method.Identifier, position);
                        break;
                    case PropertyDeclarationSyntax property when property.Modifiers.Any(SyntaxKind.StaticKeyword):
                        Add(property.Identifier, position);
                        break;
                    // Fields count whether static or not, and "int a, b" adds two names.
                    case VariableDeclaratorSyntax field:
                        Add(field.Identifier, position);
                        break;
                }
            }
        }
    }

    public int GetLastPosition(string name) => mLastPositions.TryGetValue(name, out int position) ? position : -1;

    private void Add(SyntaxToken name, int position)
    {
        // An unknown name gives -1, so position 0 is stored too. Positions 2, 5 and 3 leave 5.
        if (GetLastPosition(name.ValueText) < position)
            mLastPositions[name.ValueText] = position;
    }

    private static bool CanContainDeclarations(SyntaxNode node) =>
        node is CompilationUnitSyntax or BaseNamespaceDeclarationSyntax or BaseTypeDeclarationSyntax
            or BaseFieldDeclarationSyntax or VariableDeclarationSyntax;
}
