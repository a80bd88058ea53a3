using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// Where a processor draws, it has at hand what comes with a triangle, but fetches what comes with the program anew for each
/// few pixels. So there the vertex stage hands on the numbers that the fragment stage reads, and no shader has to care.
/// </summary>
internal sealed partial class HandedValues
{
    private readonly StringBuilder mVaryings = new(), mWrites = new();

    /// <summary>
    /// Two stages that do the same as these. They only compile where no value is declared in different ways, such as for each
    /// keyword another one.
    /// </summary>
    public static (string Vertex, string Fragment) HandOn(string vertex, string fragment) => new HandedValues().Change(vertex, fragment);

    private (string Vertex, string Fragment) Change(string vertex, string fragment)
    {
        // By their names, as they are declared: "vec4 _Suns[4]".
        var uniforms = new SortedDictionary<string, (string Type, string Size)>(StringComparer.Ordinal);
        vertex = Uniform().Replace(vertex, Take);
        fragment = Uniform().Replace(fragment, Take);
        var declarations = new StringBuilder();
        foreach ((string name, (string type, string size)) in uniforms)
            declarations.Append($"uniform {type} {name}{size};\n");

        Match camera = CameraBlock().Match(fragment);
        string readers = fragment.Remove(camera.Index, camera.Length);
        string names = string.Concat(uniforms.Select(value => Hand(readers, value.Key, value.Value.Type, value.Value.Size)));
        if (camera.Success && CameraBlock().IsMatch(vertex))
        {
            // The block itself declares them by their own names.
            IEnumerable<string> members = Member().Matches(camera.Value).Select(m => Hand(readers, m.Groups[1].Value, "vec4", ""));
            fragment = fragment.Insert(camera.Index + camera.Length, "\n" + string.Concat(members));
        }
        vertex = AfterDefines(vertex, $"{declarations}{mVaryings}#define main OwnMain\n");
        return ($"{vertex}\n#undef main\nvoid main()\n{{\nOwnMain();\n{mWrites}}}\n", AfterDefines(fragment, mVaryings + names));

        string Take(Match declaration)
        {
            foreach (Capture value in declaration.Groups["value"].Captures)
            {
                string[] parts = value.Value.Split('[');
                uniforms[parts[0]] = (declaration.Groups["type"].Value, parts.Length > 1 ? "[" + parts[1] : "");
            }
            return "";
        }
    }

    /// <returns>What lets the fragment stage read it by its name; nothing where it doesn't.</returns>
    private string Hand(string readers, string name, string type, string size)
    {
        if (!readers.Contains(name))
            return "";
        mVaryings.Append($"flat varying {type} handed{name}{size};\n");
        mWrites.Append($"handed{name} = {name};\n");
        return $"#define {name} handed{name}\n";
    }

    /// <summary>The code's lines begin with their number, and what comes before them has none.</summary>
    private static string AfterDefines(string text, string more) => text.Insert(text.IndexOf("#line", StringComparison.Ordinal), more);

    [GeneratedRegex(@"\buniform +(?<type>float|vec[234]) +(?<value>\w+(\[\d+\])?)( *, *(?<value>\w+(\[\d+\])?))* *;")]
    private static partial Regex Uniform();

    [GeneratedRegex(@"uniform EngineCamera\s*\{[^}]*\};")]
    private static partial Regex CameraBlock();

    [GeneratedRegex(@"\n *vec4 (\w+);")]
    private static partial Regex Member();
}
