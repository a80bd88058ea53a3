/*
 * Turns the JSON of a material file into a Material and adds it to the source. Read resolves the
 * shader first, because the Material is constructed with it and SetValues checks names against it.
 * It then goes through the properties in file order, and the JSON type of each entry in "values"
 * decides how SetValue stores it. Structural mistakes end the reading with an AssetException that
 * carries the place in the file, while a suspicious value name is only reported.
 */
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Reads .mat files:
/// <code>
/// { "shader": "Engine/Lit", "queue": 2450, "keywords": ["CUTOUT"],
///   "values": { "_Color": "#E0B15A", "_RimPower": 3, "_Offset": [0, 0.5], "_MainTex": "Scene/Leaf.png" } }
/// </code>
/// The shader is named by its own name or by its file's path.
/// </summary>
internal sealed class MaterialReader : AssetReader
{
    /// <summary>
    /// Serves only the suggestions for misspelt keys. The switch in Read decides which keys are
    /// accepted, so a new key belongs in both.
    /// </summary>
    private static readonly string[] mKeys = ["shader", "queue", "keywords", "values"];

    public override void Read(AssetSource source)
    {
        JObject root = JsonAsset.Parse(source.Path, source.Bytes);
        Shader shader = FindShader(source, root);
        var material = new Material(shader) { Name = Path.GetFileNameWithoutExtension(source.Path) };
        foreach ((string key, JToken? value) in root)
        {
            switch (key)
            {
                // FindShader has already used this key; without this case it would count as
                // unknown.
                case "shader": break;
                case "queue": material.Queue = Read<int>(source, value!); break;
                case "keywords": material.Keywords = Read<string[]>(source, value!); break;
                case "values" when value is JObject values: SetValues(source, material, shader, values); break;
                case "values": throw Error(source, value!, "values must be an object in braces");
                default: throw Error(source, value!, $"unknown property \"{key}\"{Advice.SuggestClosest(key, mKeys)}");
            }
        }
        source.Add(material);
    }

    private static void SetValues(AssetSource source, Material material, Shader shader, JObject values)
    {
        foreach ((string name, JToken? value) in values)
        {
            // Materials may have values that their shader doesn't declare. Only report those that look like a typing
            // error, because the shader has a similar name.
            string suggestion = shader.HasProperty(name) ? "" : shader.SuggestProperty(name);
            // The suggestion is empty for declared names and for those without a similar one.
            // After a report, the value is still set under the name as written.
            if (suggestion != "")
                source.Report(JsonAsset.GetPlace(value!), $"the shader {shader.Name} has no value \"{name}\"{suggestion}");
            SetValue(source, material, name, value!);
        }
    }

    private static Shader FindShader(AssetSource source, JObject root)
    {
        string name = root["shader"]?.ToString() ?? throw new AssetException(source.Path, "", "\"shader\" is missing");
        // A missing key has thrown above, so the token exists here and gives the error its place.
        return ShaderReader.Find(source, name)
            ?? throw Error(source, root["shader"]!, $"there is no shader \"{name}\"{Advice.SuggestClosest(name, Shader.LoadedNames)}");
    }

    private static void SetValue(AssetSource source, Material material, string name, JToken value)
    {
        switch (value.Type)
        {
            case JTokenType.Integer or JTokenType.Float:
                material.Set(name, value.Value<float>());
                break;
            // Missing components stay 0, so [0, 0.5] becomes (0, 0.5, 0, 0). A list of five
            // numbers fails this pattern and ends in the default case.
            case JTokenType.Array when Read<float[]>(source, value) is { Length: <= 4 } numbers:
                Vector4 vector = default;
                for (int i = 0; i < numbers.Length; i++)
                    vector[i] = numbers[i];
                material.Set(name, vector);
                break;
            // This case must precede the one for paths: text that starts with # is a colour or an
            // error, never an image.
            case JTokenType.String when value.ToString() is var text && text.StartsWith('#'):
                if (!Color.TryParse(text, out Color color))
                    throw Error(source, value, $"\"{text}\" isn't a colour such as \"#E0B15A\"");
                material.Set(name, color);
                break;
            case JTokenType.String:
                // If the texture is missing, Find reports the error.
                material.Set(name, source.Find(value.ToString(), typeof(Texture)) as Texture);
                break;
            default:
                throw Error(source, value, $"\"{name}\" must be a number, a list of up to 4 numbers, a colour or the path of an image");
        }
    }

    /// <summary>
    /// Converts a token and rethrows a JsonException as an AssetException, so that the message
    /// names the file and the place.
    /// </summary>
    private static T Read<T>(AssetSource source, JToken value)
    {
        try
        {
            return value.ToObject<T>(JsonAsset.PlainSerializer)!;
        }
        catch (JsonException e)
        {
            (string place, string problem) = JsonAsset.DescribeError(e, value.Parent!);
            throw new AssetException(source.Path, place, problem);
        }
    }

    private static AssetException Error(AssetSource source, JToken at, string problem) =>
        new(source.Path, JsonAsset.GetPlace(at), problem);
}
