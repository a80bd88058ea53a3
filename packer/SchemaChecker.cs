using System.Globalization;
using System.Text.RegularExpressions;
using Engine;
using Newtonsoft.Json.Linq;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Packer;

/// <summary>
/// Checks the schemas of the messages between the game and its servers. If two requests have the same number, the game
/// uses only the first one. If the record of an event is missing, a server disconnects its players.
/// </summary>
internal static partial class SchemaChecker
{
    private const string FOLDER = "Proto/";

    private sealed record Request(PackFile File, int Line, string Name, int Number);

    /// <param name="path">The path below the resources root.</param>
    public static bool IsSchema(string path) => path.StartsWith(FOLDER, StringComparison.OrdinalIgnoreCase);

    public static void Check(CheckedAsset file, AssetChecker assets)
    {
        string[] lines = File.ReadAllLines(file.File.Path);
        if (FindParseError(lines) is { } error)
        {
            file.Report($"line {error.Line}", error.Problem);
            return;
        }

        CheckLines(file, lines);
        PackFile[] schemas = FindSchemas(file, assets);
        SpTypeManager? types = ReadTypes(schemas);
        if (types is not null)
            CheckFieldTypes(file, lines, types);

        Request[] requests = [.. schemas.SelectMany(ReadRequests)];
        foreach (Request request in requests.Where(request => request.File == file.File))
        {
            Request first = requests.First(other => other.Number == request.Number);
            if (first == request)
                continue;
            int freeNumber = requests.Max(other => other.Number) + 1;
            file.Report($"line {request.Line}", $"\"{request.Name}\" has the same number as \"{first.Name}\" in " +
                $"{Path.GetFileName(first.File.Path)}, {request.Number}; use another one, such as {freeNumber}");
        }
    }

    private static void CheckFieldTypes(CheckedAsset file, string[] lines, SpTypeManager types)
    {
        foreach ((int index, string line) in lines.Index())
        {
            Match field = FieldPattern().Match(line);
            string type = field.Groups["type"].Value;
            if (field.Success && types.GetTypeNoCheck(type) is null)
                file.Report($"line {index + 1}", $"there is no type \"{type}\"");
        }
    }

    /// <summary>
    /// Checks the form of each line. The client ignores lines that it can't read. But the scripts have their own
    /// reader, lib/schema.lua, which fails if the file contains such a line.
    /// </summary>
    private static void CheckLines(CheckedAsset file, string[] lines)
    {
        // The number of open blocks around the current position.
        int depth = 0;
        foreach ((int index, string text) in lines.Index())
        {
            Match line = LinePattern().Match(text);
            if (!line.Success)
                Report(index, "each line must have the form \"name 0 : type\", \"name 300 {\", \".Type {\" or \"}\"");
            // The edges are the starts and ends of blocks.
            foreach (Capture edge in line.Groups["edge"].Captures)
            {
                if (edge.Value == "}")
                {
                    if (depth == 0)
                        Report(index, "there is no open block before this \"}\"");
                    depth = Math.Max(depth - 1, 0);
                    continue;
                }
                // Only the blocks "request" and "response" are inside another block.
                bool isInnerBlock = edge.Value.TrimEnd('{', ' ', '\t') is "request" or "response";
                int expectedDepth = isInnerBlock ? 1 : 0;
                if (depth > expectedDepth)
                    Report(index, "the previous block isn't closed");
                // Continue as if the previous block was closed, so that the mistake is reported only once.
                depth = Math.Min(depth, expectedDepth) + 1;
            }
        }
        if (depth > 0)
            Report(lines.Length - 1, "the last block isn't closed");

        void Report(int index, string problem) => file.Report($"line {index + 1}", problem);
    }

    /// <summary>Checks the list of events for the scripts, which contains the number of each event.</summary>
    public static void CheckEvents(CheckedAsset file, AssetChecker assets, JObject events)
    {
        SpTypeManager? types = ReadTypes(FindSchemas(file, assets));
        // The scripts' events mustn't have the numbers of the client's own events.
        Dictionary<int, string> knownEvents = Enum.GetValues<PushType>().ToDictionary(type => (int)type, type => $"{type}");
        foreach (JProperty scriptEvent in events.Properties())
        {
            string place = JsonAsset.GetPlace(scriptEvent);
            if (types is not null && types.GetTypeNoCheck(scriptEvent.Name) is null)
                file.Report(place, $"there is no record \".{scriptEvent.Name}\" in resources/{FOLDER}");
            if (scriptEvent.Value.Type != JTokenType.Integer)
                file.Report(place, $"\"{scriptEvent.Name}\" must have a whole number");
            else if (!knownEvents.TryAdd((int)scriptEvent.Value, scriptEvent.Name))
                file.Report(place,
                    $"\"{scriptEvent.Name}\" has the same number as \"{knownEvents[(int)scriptEvent.Value]}\", {scriptEvent.Value}");
        }
    }

    /// <summary>Returns all schema files in a fixed order. If one of them changes, this file is checked again.</summary>
    private static PackFile[] FindSchemas(CheckedAsset file, AssetChecker assets)
    {
        IEnumerable<PackFile> found = assets.Files.Where(other => IsSchema(AssetChecker.GetAssetPath(other.Name)));
        PackFile[] schemas = [.. found.OrderBy(other => other.Name, StringComparer.Ordinal)];
        foreach (PackFile other in schemas.Where(other => other != file.File))
            file.WatchFile(other.Name);
        return schemas;
    }

    /// <returns>Null if one of the files is malformed. The check of that file reports the error.</returns>
    private static SpTypeManager? ReadTypes(PackFile[] schemas)
    {
        string[] texts = [.. schemas.Select(schema => File.ReadAllText(schema.Path))];
        return Array.TrueForAll(texts, text => GetParseError(text) is null) ? SpTypeManager.Import(string.Join('\n', texts)) : null;
    }

    /// <summary>
    /// Returns the first line that the parser can't read. The parser doesn't report the line itself. So this method
    /// parses one more line each time, until the parser fails.
    /// </summary>
    private static (int Line, string Problem)? FindParseError(string[] lines)
    {
        if (GetParseError(string.Join('\n', lines)) is null)
            return null;
        int count = 1;
        while (true)
        {
            string start = string.Join('\n', lines[..count]);
            // These lines may end inside a block, so close it.
            string? problem = GetParseError(start + "\n}");
            if (problem is not null)
                return (count, problem);
            count++;
        }
    }

    private static string? GetParseError(string schema)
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
            if (RequestPattern().Match(line) is { Success: true } header)
                yield return new(schema, index + 1, header.Groups["name"].Value,
                    int.Parse(header.Groups["number"].Value, CultureInfo.InvariantCulture));
    }

    [GeneratedRegex(@"^\s*(?<name>\w+)\s+(?<number>\d+)\s*\{")]
    private static partial Regex RequestPattern();

    /// <summary>
    /// Matches a valid line. It contains any number of starts and ends of blocks (the "edges"), then perhaps a field such
    /// as "name 0 : type", and then perhaps a comment.
    /// </summary>
    [GeneratedRegex("""
        ^\s* ( (?<edge> \} | (\.\w+ | \w+\s\d+ | request | response) \s* \{ ) \s* )*
        ( \w+\s+\d+\s*:\s*\*?\w+ )? \s* (\#.*)?$
        """, RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex LinePattern();

    [GeneratedRegex(@"^\s*\w+[\s:]+\d+[\s:]+\*?(?<type>[\w.]+)")]
    private static partial Regex FieldPattern();
}
