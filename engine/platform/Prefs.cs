using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Values that the game saves for the player between runs, in a file. Changes are written a second later in the
/// background, so that no frame has to wait. A crash can't damage the file, because it is replaced in one step. Values
/// that another running game has written to the file are kept.
/// </summary>
public static class Prefs
{
    /// <summary>
    /// The delay, in seconds, before a change is written. Later changes within this time are written together with it.
    /// </summary>
    private const double WRITE_DELAY = 1;
    /// <summary>The delay, in seconds, before the next attempt if the file couldn't be written.</summary>
    private const double RETRY_DELAY = 30;

    private static JObject? mValues;
    /// <summary>The keys of all values that have changed since the last write.</summary>
    private static HashSet<string> mChangedKeys = [];
    /// <summary>The write that is running; null if there is none. Its result is true on success.</summary>
    private static Task<bool>? mWriting;
    /// <summary>The keys of the changed values that are being written.</summary>
    private static HashSet<string> mKeysBeingWritten = [];
    /// <summary>The time, on the clock <see cref="Time.RealNow"/>, at which changes are written next.</summary>
    private static double mNextWriteTime;
    private static string? mDamagedFile;
    private static bool mIsFileInUse;

    /// <summary>
    /// If the preferences file was damaged, the path under which it is kept; null if the file could be read. With a
    /// damaged file the game has started without the player's saved values.
    /// </summary>
    public static string? DamagedFilePath => Values is null ? null : mDamagedFile;

    /// <summary>
    /// True if another program has prevented the game from reading the player's saved values. The game can call
    /// <see cref="TryRead"/> to try again.
    /// </summary>
    public static bool IsFileInUse => Values is not null && mIsFileInUse;

    /// <summary>True if the last attempt to write the changes has failed.</summary>
    public static bool HasFailed { get; private set; }

    public static string FilePath => Path.Combine(App.PersistentPath, "prefs.json");
    private static JObject Values => mValues ??= ReadOrCreate();

    /// <summary>
    /// Reads the file, unless that was done before. While another program has the file open, the game has none of the
    /// player's saved values. This method can then be called again later. Values that were set meanwhile are kept.
    /// </summary>
    /// <returns>False if another program still has the file open.</returns>
    public static bool TryRead()
    {
        // The first access to the values reads the file, and sets mIsFileInUse if that isn't possible.
        JObject oldValues = Values;
        if (!mIsFileInUse)
            return true;
        FinishWriting();
        mIsFileInUse = false;
        JObject newValues = ReadOrCreate();
        // Values that were set or removed meanwhile replace those of the file.
        foreach (string key in mChangedKeys)
        {
            newValues.Remove(key);
            if (oldValues.TryGetValue(key, out JToken? value))
                newValues[key] = value;
        }
        mValues = newValues;
        return !mIsFileInUse;
    }

    /// <summary>Returns a value. The fallback is used if the value is missing or not a whole number.</summary>
    public static int GetInt(string key, int fallback = 0)
    {
        // The file can also contain numbers that are too large for an int.
        if (Values[key] is JValue { Value: long number } && number is >= int.MinValue and <= int.MaxValue)
            return (int)number;
        return fallback;
    }

    public static float GetFloat(string key, float fallback = 0) =>
        Values[key] is { Type: JTokenType.Float } value ? (float)value : fallback;

    public static string GetText(string key, string fallback = "") =>
        Values[key] is { Type: JTokenType.String } value ? (string)value! : fallback;

    public static void Set(string key, int value) => SetValue(key, value);
    public static void Set(string key, float value) => SetValue(key, value);
    public static void Set(string key, string value) => SetValue(key, value);

    public static bool Has(string key) => Values.ContainsKey(key);

    public static void Remove(string key)
    {
        if (Values.Remove(key))
            MarkChanged(key);
    }

    public static void RemoveAll()
    {
        foreach (string key in Values.Properties().Select(value => value.Name).ToArray())
            Remove(key);
    }

    /// <summary>Writes all changes at once and waits for the result.</summary>
    /// <returns>False if the file can't be written. The error is in the log.</returns>
    public static bool Save()
    {
        FinishWriting();
        if (mChangedKeys.Count > 0)
        {
            BeginWriting();
            FinishWriting();
        }
        return !HasFailed;
    }

    /// <summary>Starts to write changes when they are due. The host calls this in each frame.</summary>
    internal static void WriteWhenDue()
    {
        if (mWriting is { IsCompleted: true })
        {
            FinishWriting();
            if (HasFailed)
                mNextWriteTime = Time.RealNow + RETRY_DELAY;
        }
        // While the window is minimised the clock may stand still, and the system may end the program. So write at
        // once.
        bool isDue = Time.RealNow >= mNextWriteTime || (Behaviours.ArePaused && !HasFailed);
        if (mChangedKeys.Count > 0 && mWriting is null && isDue)
            BeginWriting();
    }

    internal static void Reset()
    {
        Save();
        mValues = null;
        mDamagedFile = null;
        mIsFileInUse = false;
        mChangedKeys.Clear();
        HasFailed = false;
        mNextWriteTime = 0;
    }

    private static void SetValue(string key, JToken value)
    {
        if (JToken.DeepEquals(Values[key], value))
            return;
        Values[key] = value;
        MarkChanged(key);
    }

    private static void MarkChanged(string key)
    {
        if (mChangedKeys.Count == 0)
            mNextWriteTime = Math.Max(mNextWriteTime, Time.RealNow + WRITE_DELAY);
        mChangedKeys.Add(key);
    }

    /// <summary>
    /// Starts to write the changes on another thread, because converting the values to text for the first time takes
    /// longer than a frame.
    /// </summary>
    private static void BeginWriting()
    {
        var values = new List<(string, JToken?)>(Values.Count);
        foreach (var (key, value) in Values)
            values.Add((key, value));
        HashSet<string> changedKeys = mChangedKeys;
        mKeysBeingWritten = changedKeys;
        // Changes that come from now on belong to the next write.
        mChangedKeys = [];
        mWriting = Task.Run(() => Write(values, changedKeys));
    }

    /// <summary>
    /// Waits until the changes are written. If that fails, marks them as changed again for the next attempt.
    /// </summary>
    private static void FinishWriting()
    {
        if (mWriting is null)
            return;
        bool isWritten = mWriting.GetAwaiter().GetResult();
        HasFailed = !isWritten;
        if (HasFailed)
            mChangedKeys.UnionWith(mKeysBeingWritten);
        mWriting = null;
    }

    /// <summary>Writes the changed values, and keeps all other values of the file. Returns false if that fails.</summary>
    private static bool Write(List<(string Key, JToken? Value)> values, HashSet<string> changedKeys)
    {
        try
        {
            JObject? currentFile = ReadCurrentFile();
            JObject newFile = currentFile ?? [];
            // This also removes the values that the game has removed.
            foreach (string key in changedKeys)
                newFile.Remove(key);
            foreach (var (key, value) in values)
                if (currentFile is null || changedKeys.Contains(key))
                    newFile[key] = value;
            Files.Replace(FilePath, newFile.ToString(Formatting.Indented));
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Error($"{FilePath} can't be written: {e.Message}");
            return false;
        }
    }

    /// <summary>
    /// Reads the file again, because another game may have changed it. Returns null if the file is missing or damaged.
    /// </summary>
    /// <exception cref="Exception">The file exists but can't be opened. It must not be overwritten, because it still
    /// has the player's values.</exception>
    private static JObject? ReadCurrentFile()
    {
        try
        {
            return ParseFile();
        }
        catch (Exception e) when (e is JsonException or FileNotFoundException or DirectoryNotFoundException)
        {
            // The caller then writes all values that this game has in memory, not only the changed ones.
            return null;
        }
    }

    private static JObject ParseFile() => Files.RetryWhileInUse(() =>
    {
        // Texts that look like dates must stay texts.
        using var reader = new JsonTextReader(new StreamReader(FilePath));
        reader.DateParseHandling = DateParseHandling.None;
        return JObject.Load(reader);
    });

    private static JObject ReadOrCreate()
    {
        if (!Path.Exists(FilePath))
            return [];
        try
        {
            return ParseFile();
        }
        catch (Exception e) when (Files.IsLocked(e))
        {
            mIsFileInUse = true;
            Log.Warning($"{FilePath} can't be read yet: {e.Message}");
            return [];
        }
        catch (Exception e)
        {
            mDamagedFile = RenameDamagedFile();
            Log.Error($"{FilePath} can't be read. It is kept as {mDamagedFile}: {e.Message}");
            return [];
        }
    }

    /// <summary>
    /// Gives the damaged file a new name that isn't in use yet, and returns it. The file is kept because a person may
    /// still be able to repair it.
    /// </summary>
    private static string RenameDamagedFile()
    {
        string newPath = FilePath + ".broken";
        for (int number = 2; Path.Exists(newPath); number++)
            newPath = $"{FilePath}.broken{number}";
        try
        {
            Directory.Move(FilePath, newPath);
            return newPath;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The file can't be renamed, so it keeps its name.
            return FilePath;
        }
    }
}
