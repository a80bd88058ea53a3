using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Analyzers;

/// <summary>
/// The last folder in which each name is declared. Most names in a file can't lead upwards by this alone, which saves
/// asking the compiler what they mean.
/// </summary>
internal sealed class NameIndex
{
    private readonly Dictionary<string, int> mLastPlaces = [];

    public NameIndex(Compilation compilation, Folders folders, CancellationToken cancellation)
    {
        foreach (SyntaxTree tree in compilation.SyntaxTrees)
        {
            int place = folders.PlaceOf(tree);
            if (place < 0)
                continue;
            foreach (SyntaxNode node in tree.GetRoot(cancellation).DescendantNodes(MayDeclare))
            {
                switch (node)
                {
                    case BaseTypeDeclarationSyntax type:
                        Add(type.Identifier, place);
                        break;
                    case DelegateDeclarationSyntax type:
                        Add(type.Identifier, place);
                        break;
                    case MethodDeclarationSyntax method when method.Modifiers.Any(SyntaxKind.StaticKeyword):
                        Add(method.Identifier, place);
                        break;
                    case PropertyDeclarationSyntax property when property.Modifiers.Any(SyntaxKind.StaticKeyword):
                        Add(property.Identifier, place);
                        break;
                    case VariableDeclaratorSyntax field:
                        Add(field.Identifier, place);
                        break;
                }
            }
        }
    }

    public int LastPlaceOf(string name) => mLastPlaces.TryGetValue(name, out int place) ? place : -1;

    private void Add(SyntaxToken name, int place)
    {
        if (LastPlaceOf(name.ValueText) < place)
            mLastPlaces[name.ValueText] = place;
    }

    private static bool MayDeclare(SyntaxNode node) =>
        node is CompilationUnitSyntax or BaseNamespaceDeclarationSyntax or BaseTypeDeclarationSyntax
            or BaseFieldDeclarationSyntax or VariableDeclarationSyntax;
}
