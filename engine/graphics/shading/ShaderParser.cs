using System.Globalization;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// Reads the text of a shader file: a head of simple lines, then GLSL in sections. A section begins with its word
/// ("shared", "vertex", "fragment") alone at the start of a line, and ends where the next one or the next pass begins.
/// </summary>
internal sealed partial class ShaderParser
{
    private readonly string mFile;
    private readonly string[] mLines;
    private readonly ShaderSource mShader;
    private readonly Func<string, Shader?> mFind;
    /// <summary>What the file begins with; null for nothing.</summary>
    private ShaderSource? mOrigin;
    private int mLine;

    private ShaderParser(string file, string text, Func<string, Shader?> find)
    {
        mFile = file;
        mFind = find;
        mLines = text.ReplaceLineEndings("\n").Split('\n');
        mShader = new ShaderSource { Files = { file } };
    }

    /// <param name="find">Gives the shader that the file names to begin with.</param>
    /// <exception cref="AssetException">Names the line that can't be understood.</exception>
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
            throw Error("the file doesn't begin with: shader \"Name\"", 1);
        TakePasses();
        if (mShader.Passes.Count == 0)
            throw Error("there is no pass");
        foreach (PassSource pass in mShader.Passes)
        {
            if (pass.Vertex is null || pass.Fragment is null)
                throw Error("a pass needs a vertex and a fragment section");
        }
        return mShader;
    }

    private void ReadStatement(string line)
    {
        string[] words = [.. Words().Matches(Comment().Replace(line, "")).Select(m => m.Value.Trim('"'))];
        mLine++;
        if (words.Length == 0)
            return;

        PassSource? pass = mShader.Passes.LastOrDefault();
        string argument = words.ElementAtOrDefault(1) ?? "";
        switch (words[0])
        {
            case "shader": mShader.Name = argument; break;
            case "from": BeginWith(mFind(argument) ?? throw Error($"there is no shader \"{argument}\"", mLine)); break;
            case "fallback": mShader.Fallback = argument; break;
            case "queue": mShader.Queue = (int)Number(argument); break;
            case "detail": mShader.Detail = (int)Number(argument); break;
            case "tag": mShader.Tags[argument] = words.ElementAtOrDefault(2) ?? "true"; break;
            case "keyword": mShader.Keywords.AddRange(words.Skip(1)); break;
            case "property": Declare(Property(words)); break;
            case "pass": mShader.Passes.Add((mOrigin?.Passes[0] ?? new()) with { Name = argument }); break;
            case "cull" when pass != null: pass.Cull = State<CullMode>(argument); break;
            case "blend" when pass != null: pass.Blend = State<BlendMode>(argument); break;
            case "test" when pass != null: pass.Test = State<DepthTest>(argument == "off" ? "always" : argument); break;
            case "write" when pass != null: pass.Write = State<Switch>(argument); break;
            case "color" when pass != null: pass.Color = State<Switch>(argument); break;
            case "offset" when pass != null: pass.Offset = State<Switch>(argument); break;
            default: throw Error($"\"{words[0]}\" isn't known here", mLine);
        }
        if (mShader.Keywords.Count > Features.KEYWORDS)
            throw Error($"a shader can have {Features.KEYWORDS} keywords", mLine);
    }

    /// <summary>
    /// All that another shader says holds here too, as long as this one says nothing else. Each pass of its own begins
    /// like the other's first one.
    /// </summary>
    private void BeginWith(Shader shader)
    {
        mOrigin = shader.Source;
        (mShader.Queue, mShader.Detail, mShader.Fallback) = (mOrigin.Queue, mOrigin.Detail, mOrigin.Fallback);
        foreach ((string tag, string value) in mOrigin.Tags)
            mShader.Tags[tag] = value;
        mShader.Files.AddRange(mOrigin.Files);
        mShader.Properties.AddRange(mOrigin.Properties);
        mShader.Keywords.AddRange(mOrigin.Keywords);
        mShader.Shared.AddRange(mOrigin.Shared);
    }

    /// <summary>What has no pass of its own has those of the other, and may amend the last of them.</summary>
    private void TakePasses()
    {
        if (mShader.Passes.Count == 0 && mOrigin is not null)
            mShader.Passes.AddRange(mOrigin.Passes.Select(pass => pass with { }));
    }

    private void Declare(ShaderProperty property)
    {
        mShader.Properties.RemoveAll(known => known.Name == property.Name);
        mShader.Properties.Add(property);
    }

    private void ReadSection(string name)
    {
        int first = ++mLine;
        while (mLine < mLines.Length && !IsSection(mLines[mLine]) && !IsPass(mLines[mLine]))
            mLine++;
        var code = new ShaderCode(mFile, string.Join('\n', mLines[first..mLine]), first + 1);
        if (name == "shared")
        {
            mShader.Shared.Add(code);
            return;
        }
        TakePasses();
        if (mShader.Passes.Count == 0)
            throw Error("code stands before the first pass", first);
        PassSource pass = mShader.Passes[^1];
        if (name == "vertex")
            pass.Vertex = code;
        else
            pass.Fragment = code;
    }

    private ShaderProperty Property(string[] words)
    {
        if (words.Length < 3)
            throw Error("a property needs a kind and a name", mLine);
        if (!Enum.TryParse(words[1], true, out PropertyKind kind))
            throw Error($"\"{words[1]}\" is no kind of property", mLine);
        string[] values = words[3..];
        if (kind == PropertyKind.Texture)
            return new(words[2], kind, default, values.FirstOrDefault() ?? "white");
        if (kind == PropertyKind.Color && values is [var text] && Color.TryParse(text, out Color c))
            return new(words[2], kind, new(c.R, c.G, c.B, c.A), "");

        // A colour of three numbers is opaque.
        Vector4 value = kind == PropertyKind.Color ? Vector4.UnitW : default;
        for (int i = 0; i < values.Length && i < 4; i++)
            value[i] = Number(values[i]);
        return new(words[2], kind, value, "");
    }

    private StateValue State<T>(string word) where T : struct, Enum
    {
        if (word.StartsWith('_'))
            return new(0, PropertyIds.Of(word));
        if (float.TryParse(word, CultureInfo.InvariantCulture, out float number))
            return new(number);
        if (Enum.TryParse(word, true, out T value))
            return new(Convert.ToSingle(value, CultureInfo.InvariantCulture));
        string known = string.Join(", ", Enum.GetNames<T>()).ToLowerInvariant();
        throw Error($"\"{word}\" isn't one of {known}, nor a property", mLine);
    }

    private float Number(string word) =>
        float.TryParse(word, CultureInfo.InvariantCulture, out float value)
            ? value
            : throw Error($"\"{word}\" isn't a number", mLine);

    private static bool IsSection(string line) => line.TrimEnd() is "shared" or "vertex" or "fragment";

    private static bool IsPass(string line) => line == "pass" || line.StartsWith("pass ", StringComparison.Ordinal);

    private AssetException Error(string problem, int line = 0) => new(mFile, line > 0 ? $"line {line}" : "", problem);

    private enum Switch { Off, On }

    [GeneratedRegex("\"[^\"]*\"|\\S+")]
    private static partial Regex Words();

    [GeneratedRegex("//.*$")]
    private static partial Regex Comment();
}
