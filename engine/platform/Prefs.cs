using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// What the game remembers of its player between runs. <see cref="Save"/> replaces the file in one step, so that a
/// crash leaves the old one or the new one; the host saves when it ends.
/// </summary>
public static class Prefs
{
    private static JObject? mValues;
    private static bool mIsChanged;

    private static string File => Path.Combine(App.PersistentPath, "prefs.json");
    private static JObject Values => mValues ??= Read();

    /// <summary>The fallback also where something other than a whole number stands.</summary>
    public static int GetInt(string key, int fallback = 0) =>
        Values[key] is JValue { Value: long and >= int.MinValue and <= int.MaxValue and var value } ? (int)value : fallback;

    public static float GetFloat(string key, float fallback = 0) =>
        Values[key] is { Type: JTokenType.Float } value ? (float)value : fallback;

    public static string GetText(string key, string fallback = "") =>
        Values[key] is { Type: JTokenType.String } value ? (string)value! : fallback;

    public static void Set(string key, int value) => Put(key, value);
    public static void Set(string key, float value) => Put(key, value);
    public static void Set(string key, string value) => Put(key, value);

    public static bool Has(string key) => Values.ContainsKey(key);

    public static void Remove(string key) => mIsChanged |= Values.Remove(key);

    public static void RemoveAll()
    {
        mIsChanged = true;
        Values.RemoveAll();
    }

    /// <summary>False, with a line in the log, when the file can't be written.</summary>
    public static bool Save()
    {
        if (!mIsChanged)
            return true;
        try
        {
            Files.Replace(File, Values.ToString(Formatting.Indented));
            mIsChanged = false;
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Error($"{File} can't be written: {e.Message}");
            return false;
        }
    }

    internal static void Reset()
    {
        Save();
        mValues = null;
    }

    private static void Put(string key, JToken value)
    {
        Values[key] = value;
        mIsChanged = true;
    }

    private static JObject Read()
    {
        if (!System.IO.File.Exists(File))
            return [];
        try
        {
            // Texts that look like dates stay texts.
            using var reader = new JsonTextReader(new StreamReader(File));
            reader.DateParseHandling = DateParseHandling.None;
            return JObject.Load(reader);
        }
        catch (JsonException e)
        {
            string aside = File + ".broken";
            System.IO.File.Move(File, aside, overwrite: true);
            Log.Error($"{File} can't be read and was put aside as {aside}: {e.Message}");
            return [];
        }
    }
}
