using System.Collections;
using Engine;
using Kestrun.Config;
using Stream;

namespace Kestrun;

/// <summary>Opens binary tables and keeps them in memory.</summary>
public sealed partial class StreamDataMananger : Singleton<StreamDataMananger>
{
    public readonly Dictionary<string, StreamCfgData> DataList = [];

    /// <summary>
    /// The files of all tables, loaded from the bundle at once. The element of a table becomes null when the table is
    /// opened.
    /// </summary>
    private TextAsset?[]? mStreamTextAssets;

    /// <summary>
    /// Reads all tables in the background. The tables of a large game have tens of megabytes, so reading them at once
    /// would stop the game for a moment.
    /// </summary>
    public static IEnumerator PreloadTables()
    {
        var bundle = GlobalContext.resMgr.OrNull()?.GetABOfAsset(GetPath(""));
        if (bundle == null)
            yield break;
        // Start to read all tables, and only then wait for them.
        var requests = bundle.AssetNames.Select(name => bundle.ReadAsync(name)).ToList();
        foreach (var request in requests)
            yield return request;
    }

    /// <summary>Returns the bytes of a table, or null if no open bundle has it.</summary>
    public byte[]? LoadConfig(string file, bool needCache)
    {
        string path = GetPath(file);
        mStreamTextAssets ??= GlobalContext.resMgr.OrNull()?.LoadAllTextAssets(path);
        byte[]? bytes = TakeBytes(file);
        if (bytes is not { Length: > 0 })
            bytes = ResourceHelper.LoadBytes(path, needCache);
        return bytes is { Length: > 0 } ? bytes : null;
    }

    /// <summary>Opens a table, if it isn't open yet, and decodes all of its records.</summary>
    public Dictionary<string, KxConfig>? ParseAllStream(string file, string className)
    {
        ParseStream(file, className);
        return GetAllStream(file);
    }

    /// <summary>Opens a table without decoding any records.</summary>
    public void ParseStream(string file, string className) => OpenTable(file, bytes => new StreamCfgData(bytes, className));

    public void ParseStream(string file) => OpenTable(file, bytes => new StreamCfgData(bytes));

    public Dictionary<string, KxConfig>? GetAllStream(string file) => GetStreamCfgData(file)?.GetAllConfig();

    public Dictionary<string, KxConfig>? GetLeftStream(string file) => GetStreamCfgData(file)?.GetLeftConfig();

    public KxConfig? GetStream(string file, string key, string? subFilekey = null) =>
        GetStreamCfgData(string.IsNullOrEmpty(subFilekey) ? file : $"{file}/{subFilekey}")?.GetConfig(key);

    public StreamCfgData? GetStreamCfgData(string file) => DataList.GetValueOrDefault(file);

    public bool IsCacheOver(string file) => GetStreamCfgData(file)?.IsCacheOver ?? false;

    public void ClearData()
    {
        foreach (var table in DataList.Values)
            table.Clear();
        DataList.Clear();

        foreach (var asset in mStreamTextAssets ?? [])
        {
            if (asset != null)
                Assets.Release(asset);
        }

        mStreamTextAssets = null;
    }

    private static string GetPath(string file) => $"Config/stream/{file}.bytes";

    private void OpenTable(string file, Func<byte[], StreamCfgData> open)
    {
        if (DataList.ContainsKey(file))
            return;

        byte[]? bytes = LoadConfig(file, needCache: false);
        if (bytes is null)
        {
            LogHelper.Warning($"the table {file} can't be read: it is missing, or its bundle isn't open");
            return;
        }

        try
        {
            DataList.Add(file, open(bytes));
        }
        catch (InvalidDataException error)
        {
            throw new InvalidDataException($"the table {file} can't be opened: {error.Message}", error);
        }
    }

    /// <summary>
    /// Returns the bytes of a table from the files that were loaded at once, and releases its file. Returns null if the
    /// table isn't among them.
    /// </summary>
    private byte[]? TakeBytes(string file)
    {
        if (mStreamTextAssets is null)
            return null;

        int i = Array.FindIndex(mStreamTextAssets, asset => asset != null && asset.Name == file);
        if (i < 0)
            return null;

        var found = mStreamTextAssets[i]!;
        mStreamTextAssets[i] = null;
        Assets.Release(found);
        // The bytes can still be used after the asset was released.
        return found.Bytes;
    }
}
