using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// Rewrites shaders for software rendering. There, the fragment stage loads uniform values again for every few pixels,
/// but values from the vertex stage are ready for the whole triangle. Therefore the vertex stage passes on all uniform
/// values that the fragment stage reads. Authors of shaders don't have to do anything for this.
/// </summary>
internal sealed partial class UniformForwarder
{
    /// <summary>
    /// The declarations of the values that the vertex stage passes on, and the statements with which it writes them.
    /// </summary>
    private readonly StringBuilder mVaryings = new(), mWrites = new();

    /// <summary>
    /// Returns two stages that do the same as the given ones. They don't compile if a uniform value is declared in
    /// different ways, for example with another type for each keyword.
    /// </summary>
    public static (string Vertex, string Fragment) ForwardUniforms(string vertex, string fragment) =>
        new UniformForwarder().Rewrite(vertex, fragment);

    private (string Vertex, string Fragment) Rewrite(string vertex, string fragment)
    {
        // Remove the declarations of all uniform values from both stages. The dictionary contains their names, types and
        // sizes: "vec4 _Suns[4]" has the type "vec4" and the size "[4]".
        var uniforms = new SortedDictionary<string, (string Type, string Size)>(StringComparer.Ordinal);
        vertex = UniformPattern().Replace(vertex, RemoveDeclaration);
        fragment = UniformPattern().Replace(fragment, RemoveDeclaration);

        // Declare all of them in the vertex stage, and pass on those that the fragment stage reads.
        Match camera = CameraBlockPattern().Match(fragment);
        string readingCode = fragment.Remove(camera.Index, camera.Length);
        var declarations = new StringBuilder();
        var definitions = new StringBuilder();
        foreach ((string name, (string type, string size)) in uniforms)
        {
            declarations.Append($"uniform {type} {name}{size};\n");
            definitions.Append(ForwardValueAndGetDefinition(readingCode, name, type, size));
        }
        if (camera.Success && CameraBlockPattern().IsMatch(vertex))
        {
            // Insert the definitions for the members of the camera's block after the block. Before it, they would also
            // replace the names in its declaration.
            IEnumerable<string> members = MemberPattern().Matches(camera.Value)
                .Select(m => ForwardValueAndGetDefinition(readingCode, m.Groups[1].Value, "vec4", ""));
            fragment = fragment.Insert(camera.Index + camera.Length, "\n" + string.Concat(members));
        }

        // Rename the main function of the vertex stage, and add another one that calls it and writes the values.
        vertex = InsertAfterDefines(vertex, $"{declarations}{mVaryings}#define main OwnMain\n");
        vertex = $"{vertex}\n#undef main\nvoid main()\n{{\nOwnMain();\n{mWrites}}}\n";
        fragment = InsertAfterDefines(fragment, $"{mVaryings}{definitions}");
        return (vertex, fragment);

        string RemoveDeclaration(Match declaration)
        {
            foreach (Capture value in declaration.Groups["value"].Captures)
            {
                string[] parts = value.Value.Split('[');
                uniforms[parts[0]] = (declaration.Groups["type"].Value, parts.Length > 1 ? "[" + parts[1] : "");
            }
            return "";
        }
    }

    /// <summary>Makes the vertex stage pass on a value if the fragment stage reads it.</summary>
    /// <param name="readingCode">The code of the fragment stage without declarations.</param>
    /// <returns>
    /// A definition with which the fragment stage reads the value by its old name; empty if the stage doesn't use it.
    /// </returns>
    private string ForwardValueAndGetDefinition(string readingCode, string name, string type, string size)
    {
        if (!readingCode.Contains(name))
            return "";
        mVaryings.Append($"flat varying {type} handed{name}{size};\n");
        mWrites.Append($"handed{name} = {name};\n");
        return $"#define {name} handed{name}\n";
    }

    private static string InsertAfterDefines(string text, string added)
    {
        // After the engine's defines, the shader's own code begins with the first "#line".
        int endOfDefines = text.IndexOf("#line", StringComparison.Ordinal);
        return text.Insert(endOfDefines, added);
    }

    [GeneratedRegex(@"\buniform +(?<type>float|vec[234]) +(?<value>\w+(\[\d+\])?)( *, *(?<value>\w+(\[\d+\])?))* *;")]
    private static partial Regex UniformPattern();

    [GeneratedRegex(@"uniform EngineCamera\s*\{[^}]*\};")]
    private static partial Regex CameraBlockPattern();

    [GeneratedRegex(@"\n *vec4 (\w+);")]
    private static partial Regex MemberPattern();
}
