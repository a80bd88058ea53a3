using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// What the game remembers of its player between runs. A change is on the disk a moment later, without a frame that waits
/// for it. The file is replaced in one step, so that a crash leaves the old one or the new one. What another game has
/// written there meanwhile stays.
/// </summary>
public static class Prefs
{
    /// <summary>Seconds until a change is written, together with those that follow it.</summary>
    private const double DELAY = 1;
    /// <summary>Seconds until the next attempt where the file can't be written.</summary>
    private const double LONG_DELAY = 30;

    private static JObject? mValues;
    /// <summary>The names of values that aren't written yet.</summary>
    private static HashSet<string> mChanged = [];
    /// <summary>Says whether all went well.</summary>
    private static Task<bool>? mWriting;
    /// <summary>What is being written.</summary>
    private static HashSet<string> mLeaving = [];
    private static double mDue;
    private static string? mAside;

    /// <summary>
    /// The player's old file, which couldn't be read and lies here now, while he has none of what he had; null when all is
    /// well.
    /// </summary>
    public static string? Aside => Values is null ? null : mAside;

    /// <summary>What has changed can't be written right now.</summary>
    public static bool HasFailed { get; private set; }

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

    public static void Remove(string key)
    {
        if (Values.Remove(key))
            Change(key);
    }

    public static void RemoveAll()
    {
        foreach (string key in Values.Properties().Select(value => value.Name).ToArray())
            Remove(key);
    }

    /// <summary>At once, for what mustn't wait.</summary>
    /// <returns>False, with a line in the log, when the file can't be written.</returns>
    public static bool Save()
    {
        FinishWriting();
        if (mChanged.Count > 0)
        {
            BeginWriting();
            FinishWriting();
        }
        return !HasFailed;
    }

    /// <summary>A step of the frame.</summary>
    internal static void Advance()
    {
        if (mWriting is { IsCompleted: true })
        {
            FinishWriting();
            if (HasFailed)
                mDue = Time.RealNow + LONG_DELAY;
        }
        // Clocks stand still while nobody sees the game, and systems like to end it then.
        bool isDue = Time.RealNow >= mDue || Behaviours.ArePaused && !HasFailed;
        if (mChanged.Count > 0 && mWriting is null && isDue)
            BeginWriting();
    }

    internal static void Reset()
    {
        Save();
        mValues = null;
        mAside = null;
        mChanged.Clear();
        HasFailed = false;
        mDue = 0;
    }

    private static void Put(string key, JToken value)
    {
        if (JToken.DeepEquals(Values[key], value))
            return;
        Values[key] = value;
        Change(key);
    }

    private static void Change(string key)
    {
        if (mChanged.Count == 0)
            mDue = Math.Max(mDue, Time.RealNow + DELAY);
        mChanged.Add(key);
    }

    /// <summary>Making a text of the values takes longer than a frame has, the first time.</summary>
    private static void BeginWriting()
    {
        var values = new List<(string, JToken?)>(Values.Count);
        foreach (var (key, value) in Values)
            values.Add((key, value));
        HashSet<string> changed = mChanged;
        (mLeaving, mChanged) = (changed, []);
        mWriting = Task.Run(() => Write(values, changed));
    }

    private static void FinishWriting()
    {
        if (mWriting is null)
            return;
        HasFailed = !mWriting.GetAwaiter().GetResult();
        if (HasFailed)
            mChanged.UnionWith(mLeaving);
        mWriting = null;
    }

    private static bool Write(List<(string Key, JToken? Value)> values, HashSet<string> changed)
    {
        try
        {
            JObject? there = ReadAgain();
            JObject all = there ?? [];
            foreach (string key in changed)
                all.Remove(key);
            foreach (var (key, value) in values)
                if (there is null || changed.Contains(key))
                    all[key] = value;
            Files.Replace(File, all.ToString(Formatting.Indented));
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Error($"{File} can't be written: {e.Message}");
            return false;
        }
    }

    /// <exception cref="Exception">Somebody has the file open. What is in there is still the player's.</exception>
    private static JObject? ReadAgain()
    {
        try
        {
            return Load();
        }
        catch (Exception e) when (e is JsonException or FileNotFoundException or DirectoryNotFoundException)
        {
            // It has gone, or is damaged: then all that is known here makes a new one.
            return null;
        }
    }

    private static JObject Load() => Files.Insist(() =>
    {
        // Texts that look like dates stay texts.
        using var reader = new JsonTextReader(new StreamReader(File));
        reader.DateParseHandling = DateParseHandling.None;
        return JObject.Load(reader);
    });

    private static JObject Read()
    {
        if (!Path.Exists(File))
            return [];
        try
        {
            return Load();
        }
        catch (Exception e)
        {
            mAside = PutAside();
            Log.Error($"{File} can't be read and lies as {mAside} now: {e.Message}");
            return [];
        }
    }

    /// <summary>Somebody may yet read it, so it never takes the place of an older one.</summary>
    private static string PutAside()
    {
        string aside = File + ".broken";
        for (int number = 2; Path.Exists(aside); number++)
            aside = $"{File}.broken{number}";
        try
        {
            Directory.Move(File, aside);
            return aside;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Then nothing can take its place either.
            return File;
        }
    }
}
