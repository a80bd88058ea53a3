using System.Globalization;
using System.Text.RegularExpressions;
using Engine;
using Newtonsoft.Json.Linq;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Packer;

/// <summary>
/// Looks into what the game and its servers say to one another. Of two requests with one number the game knows only the first,
/// and a server without the record of an event sends its players away.
/// </summary>
internal static partial class SchemaChecker
{
    private const string FOLDER = "Proto/";

    private sealed record Request(PackFile File, int Line, string Name, int Number);

    /// <param name="path">Below the resources root.</param>
    public static bool IsIn(string path) => path.StartsWith(FOLDER, StringComparison.OrdinalIgnoreCase);

    public static void Check(CheckedAsset file, AssetChecker all)
    {
        string[] lines = File.ReadAllLines(file.File.Path);
        if (FindSlip(lines) is { } slip)
        {
            file.Report($"line {slip.Line}", slip.Problem);
            return;
        }

        CheckLines(file, lines);
        PackFile[] schemas = FindSchemas(file, all);
        SpTypeManager? types = Read(schemas);
        for (int i = 0; types is not null && i < lines.Length; i++)
            if (Field().Match(lines[i]) is { Success: true } field && types.GetTypeNoCheck(field.Groups["type"].Value) is null)
                file.Report($"line {i + 1}", $"there is no type \"{field.Groups["type"].Value}\"");

        Request[] requests = [.. schemas.SelectMany(ReadRequests)];
        foreach (Request request in requests.Where(request => request.File == file.File))
        {
            Request first = requests.First(other => other.Number == request.Number);
            if (first != request)
                file.Report($"line {request.Line}", $"\"{request.Name}\" has the number {request.Number}, as \"{first.Name}\" in " +
                    $"{Path.GetFileName(first.File.Path)} has; {requests.Max(other => other.Number) + 1} is free");
        }
    }

    /// <summary>The client passes over what it can't read, but the scripts' reader (lib/schema.lua) then reads nothing at all.</summary>
    private static void CheckLines(CheckedAsset file, string[] lines)
    {
        int depth = 0;
        foreach ((int index, string text) in lines.Index())
        {
            Match line = Known().Match(text);
            if (!line.Success)
                Report(index, "wants to be like \"name 0 : type\", \"name 300 {\", \".Type {\" or \"}\"");
            foreach (Capture edge in line.Groups["edge"].Captures)
                if (edge.Value == "}")
                {
                    if (depth == 0)
                        Report(index, "closes a block that isn't open");
                    depth = Math.Max(depth - 1, 0);
                }
                else
                {
                    int around = edge.Value.TrimEnd('{', ' ', '\t') is "request" or "response" ? 1 : 0;
                    if (depth > around)
                        Report(index, "the block before this isn't closed");
                    depth = Math.Min(depth, around) + 1;
                }
        }
        if (depth > 0)
            Report(lines.Length - 1, "the last block isn't closed");

        void Report(int index, string problem) => file.Report($"line {index + 1}", problem);
    }

    /// <summary>The list of the events that scripts hear, with their numbers.</summary>
    public static void CheckEvents(CheckedAsset file, AssetChecker all, JObject events)
    {
        SpTypeManager? types = Read(FindSchemas(file, all));
        Dictionary<int, string> known = Enum.GetValues<PushType>().ToDictionary(own => (int)own, own => $"{own}");
        foreach (JProperty told in events.Properties())
        {
            string place = JsonAsset.PlaceOf(told);
            if (types is not null && types.GetTypeNoCheck(told.Name) is null)
                file.Report(place, $"there is no record \".{told.Name}\" in resources/{FOLDER}");
            if (told.Value.Type != JTokenType.Integer)
                file.Report(place, $"\"{told.Name}\" needs a whole number");
            else if (!known.TryAdd((int)told.Value, told.Name))
                file.Report(place, $"\"{told.Name}\" has the number {told.Value}, as \"{known[(int)told.Value]}\" has");
        }
    }

    /// <summary>In an order that is always the same. The file is looked at anew when one of them changes.</summary>
    private static PackFile[] FindSchemas(CheckedAsset file, AssetChecker all)
    {
        PackFile[] schemas =
            [.. all.Files.Where(other => IsIn(AssetChecker.PathOf(other.Name))).OrderBy(other => other.Name, StringComparer.Ordinal)];
        foreach (PackFile other in schemas.Where(other => other != file.File))
            file.Mention(other.Name);
        return schemas;
    }

    /// <returns>Null when one of them is malformed, which is said of that one.</returns>
    private static SpTypeManager? Read(PackFile[] schemas)
    {
        string[] texts = [.. schemas.Select(schema => File.ReadAllText(schema.Path))];
        return Array.TrueForAll(texts, text => ProblemOf(text) is null) ? SpTypeManager.Import(string.Join('\n', texts)) : null;
    }

    /// <summary>The reader doesn't tell where it gave up: it is the first line with which it does.</summary>
    private static (int Line, string Problem)? FindSlip(string[] lines)
    {
        if (ProblemOf(string.Join('\n', lines)) is null)
            return null;
        for (int count = 1; ; count++)
            if (ProblemOf(string.Join('\n', lines[..count]) + "\n}") is { } problem)
                return (count, problem);
    }

    private static string? ProblemOf(string schema)
    {
        try
        {
            SpTypeManager.Import(schema);
            return null;
        }
        catch (Exception e) when (e is FormatException or OverflowException or ArgumentException)
        {
            return e.Message;
        }
    }

    private static IEnumerable<Request> ReadRequests(PackFile schema)
    {
        foreach ((int index, string line) in File.ReadLines(schema.Path).Index())
            if (Header().Match(line) is { Success: true } header)
                yield return new(schema, index + 1, header.Groups["name"].Value,
                    int.Parse(header.Groups["number"].Value, CultureInfo.InvariantCulture));
    }

    [GeneratedRegex(@"^\s*(?<name>\w+)\s+(?<number>\d+)\s*\{")]
    private static partial Regex Header();

    [GeneratedRegex("""
        ^\s* ( (?<edge> \} | (\.\w+ | \w+\s\d+ | request | response) \s* \{ ) \s* )*
        ( \w+\s+\d+\s*:\s*\*?\w+ )? \s* (\#.*)?$
        """, RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex Known();

    [GeneratedRegex(@"^\s*\w+[\s:]+\d+[\s:]+\*?(?<type>[\w.]+)")]
    private static partial Regex Field();
}
