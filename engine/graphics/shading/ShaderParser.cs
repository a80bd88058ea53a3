using System.Globalization;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// Reads the text of a shader file: simple statements, one per line, followed by sections of GLSL code. A section
/// begins with a line that only contains "shared", "vertex" or "fragment". It ends where the next section or pass
/// begins.
/// </summary>
internal sealed partial class ShaderParser
{
    private readonly string mFile;
    private readonly string[] mLines;
    private readonly ShaderSource mShader;
    private readonly Func<string, Shader?> mFind;
    /// <summary>The shader that this one inherits from; null if there is none.</summary>
    private ShaderSource? mParent;
    /// <summary>
    /// The index of the line to read next. It starts at 0, so this is also the number of the line that was read last.
    /// </summary>
    private int mLine;

    private ShaderParser(string file, string text, Func<string, Shader?> find)
    {
        mFile = file;
        mFind = find;
        mLines = text.ReplaceLineEndings("\n").Split('\n');
        mShader = new ShaderSource { Files = { file } };
    }

    /// <param name="find">Finds the shader that the file inherits from.</param>
    /// <exception cref="AssetException">The text has an error. The message contains its line.</exception>
    public static ShaderSource Parse(string file, string text, Func<string, Shader?> find) =>
        new ShaderParser(file, text, find).Parse();

    private ShaderSource Parse()
    {
        while (mLine < mLines.Length)
        {
            string line = mLines[mLine];
            if (IsSection(line))
                ReadSection(line.Trim());
            else
                ReadStatement(line);
        }
        if (mShader.Name == "")
            throw Error("the file must begin with: shader \"Name\"", line: 1);
        InheritPassesIfNone();
        if (mShader.Passes.Count == 0)
            throw Error("the shader needs at least one pass");
        foreach (PassSource pass in mShader.Passes)
        {
            if (pass.Vertex is null || pass.Fragment is null)
                throw Error("a pass needs a vertex and a fragment section");
        }
        return mShader;
    }

    private void ReadStatement(string line)
    {
        string statement = CommentPattern().Replace(line, "");
        string[] words = [.. WordPattern().Matches(statement).Select(match => match.Value.Trim('"'))];
        mLine++;
        if (words.Length == 0)
            return;

        PassSource? pass = mShader.Passes.LastOrDefault();
        string argument = words.ElementAtOrDefault(1) ?? "";
        switch (words[0])
        {
            case "shader": mShader.Name = argument; break;
            case "from": InheritFrom(argument); break;
            case "fallback": mShader.Fallback = argument; break;
            case "queue": mShader.Queue = (int)ParseNumber(argument); break;
            case "detail": mShader.Detail = (int)ParseNumber(argument); break;
            case "tag": mShader.Tags[argument] = words.ElementAtOrDefault(2) ?? "true"; break;
            case "keyword": mShader.Keywords.AddRange(words.Skip(1)); break;
            case "property": AddProperty(ParseProperty(words)); break;
            case "pass": AddPass(argument); break;
            case "cull" when pass != null: pass.Cull = ParseState<CullMode>(argument); break;
            case "blend" when pass != null: pass.Blend = ParseState<BlendMode>(argument); break;
            case "test" when pass != null: pass.Test = ParseState<DepthTest>(argument == "off" ? "always" : argument); break;
            case "write" when pass != null: pass.Write = ParseState<Switch>(argument); break;
            case "color" when pass != null: pass.Color = ParseState<Switch>(argument); break;
            case "offset" when pass != null: pass.Offset = ParseState<Switch>(argument); break;
            default: throw Error($"\"{words[0]}\" isn't a known statement", mLine);
        }
        if (mShader.Keywords.Count > ShaderFeatures.MAX_KEYWORDS)
            throw Error($"a shader can have at most {ShaderFeatures.MAX_KEYWORDS} keywords", mLine);
    }

    /// <summary>
    /// Copies the settings, properties, keywords and shared code of another shader. Later statements of this file can
    /// override them. Each pass that this file adds starts with the settings of the other shader's first pass.
    /// </summary>
    private void InheritFrom(string name)
    {
        Shader parent = mFind(name) ?? throw Error($"there is no shader \"{name}\"", mLine);
        mParent = parent.Source;
        mShader.Queue = mParent.Queue;
        mShader.Detail = mParent.Detail;
        mShader.Fallback = mParent.Fallback;
        foreach ((string tag, string value) in mParent.Tags)
            mShader.Tags[tag] = value;
        mShader.Files.AddRange(mParent.Files);
        mShader.Properties.AddRange(mParent.Properties);
        mShader.Keywords.AddRange(mParent.Keywords);
        mShader.Shared.AddRange(mParent.Shared);
    }

    private void AddPass(string name)
    {
        PassSource settings = mParent is null ? new PassSource() : mParent.Passes[0];
        mShader.Passes.Add(settings with { Name = name });
    }

    /// <summary>
    /// Copies the passes of the inherited shader, unless this file has passes of its own. The next sections of this
    /// file then replace the code of the last pass.
    /// </summary>
    private void InheritPassesIfNone()
    {
        if (mShader.Passes.Count == 0 && mParent is not null)
            mShader.Passes.AddRange(mParent.Passes.Select(pass => pass with { }));
    }

    private void AddProperty(ShaderProperty property)
    {
        mShader.Properties.RemoveAll(known => known.Name == property.Name);
        mShader.Properties.Add(property);
    }

    private void ReadSection(string name)
    {
        mLine++;
        int first = mLine;
        while (mLine < mLines.Length && !IsSection(mLines[mLine]) && !IsPass(mLines[mLine]))
            mLine++;
        var code = new ShaderCode(mFile, string.Join('\n', mLines[first..mLine]), first + 1);
        if (name == "shared")
        {
            mShader.Shared.Add(code);
            return;
        }
        InheritPassesIfNone();
        if (mShader.Passes.Count == 0)
            throw Error("there is code before the first pass", first);
        PassSource pass = mShader.Passes[^1];
        if (name == "vertex")
            pass.Vertex = code;
        else
            pass.Fragment = code;
    }

    /// <summary>Parses the words of a line such as: property float _Cutoff 0.5</summary>
    private ShaderProperty ParseProperty(string[] words)
    {
        if (words.Length < 3)
            throw Error("a property needs a type and a name", mLine);
        if (!Enum.TryParse(words[1], true, out PropertyKind kind))
            throw Error($"a property can't have the type \"{words[1]}\", but only {ListNames<PropertyKind>()}", mLine);
        string name = words[2];
        string[] values = words[3..];
        if (kind == PropertyKind.Texture)
            return new(name, kind, default, values.FirstOrDefault() ?? "white");
        if (kind == PropertyKind.Color && values is [var text] && Color.TryParse(text, out Color c))
            return new(name, kind, new(c.R, c.G, c.B, c.A), "");

        // A colour with only three numbers is opaque.
        Vector4 value = kind == PropertyKind.Color ? Vector4.UnitW : default;
        for (int i = 0; i < values.Length && i < 4; i++)
            value[i] = ParseNumber(values[i]);
        return new(name, kind, value, "");
    }

    /// <summary>Parses a render state: the name of a material's property, a number, or a word from an enum.</summary>
    private StateValue ParseState<T>(string word) where T : struct, Enum
    {
        if (word.StartsWith('_'))
            return new(Constant: 0, PropertyIds.GetId(word));
        if (float.TryParse(word, CultureInfo.InvariantCulture, out float number))
            return new(number);
        if (Enum.TryParse(word, true, out T value))
            return new(Convert.ToSingle(value, CultureInfo.InvariantCulture));
        throw Error($"\"{word}\" must be one of {ListNames<T>()}, or a property", mLine);
    }

    private static string ListNames<T>() where T : struct, Enum => string.Join(", ", Enum.GetNames<T>()).ToLowerInvariant();

    private float ParseNumber(string word) =>
        float.TryParse(word, CultureInfo.InvariantCulture, out float value)
            ? value
            : throw Error($"\"{word}\" isn't a number", mLine);

    private static bool IsSection(string line) => line.TrimEnd() is "shared" or "vertex" or "fragment";

    private static bool IsPass(string line) => line == "pass" || line.StartsWith("pass ", StringComparison.Ordinal);

    private AssetException Error(string problem, int line = 0) => new(mFile, line > 0 ? $"line {line}" : "", problem);

    private enum Switch { Off, On }

    [GeneratedRegex("\"[^\"]*\"|\\S+")]
    private static partial Regex WordPattern();

    [GeneratedRegex("//.*$")]
    private static partial Regex CommentPattern();
}
