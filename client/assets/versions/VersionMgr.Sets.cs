namespace Kestrun.Game;

/// <content>
/// The files that are still to be fetched: the core set before anybody plays, the background set while they do.
/// Download threads put failed files back, so all of this has a lock, which it shares with the record of downloads.
/// </content>
public sealed partial class VersionMgr
{
    private readonly Lock mLock = new();
    private readonly MissingFiles mAfterUpdateDic = new();
    private readonly MissingFiles mCoreUpdateDic = new();

    public List<VersionFile.FileInfoStruct> GetCoreUpdateList()
    {
        lock (mLock)
            return [.. mCoreUpdateDic.Files.Values];
    }

    /// <summary>In the order in which they should come.</summary>
    public List<VersionFile.FileInfoStruct> GetAfterUpdateList()
    {
        lock (mLock)
            return [.. mAfterUpdateDic.Files.Values.Order(
                Comparer<VersionFile.FileInfoStruct>.Create(CompareVersionFileInfo))];
    }

    /// <summary>The bytes of the background set.</summary>
    public long GetAfterUpdateSize()
    {
        lock (mLock)
            return mAfterUpdateDic.Size;
    }

    public int GetMissingABsCount()
    {
        lock (mLock)
            return mAfterUpdateDic.Files.Count;
    }

    public bool IsMissingResourceFile(string fileName)
    {
        lock (mLock)
            return mAfterUpdateDic.Files.ContainsKey(fileName);
    }

    /// <summary>Whether the background set holds a file with this content. A newer version may want another one by now.</summary>
    public bool IsMissing(VersionFile.FileInfoStruct file)
    {
        lock (mLock)
            return mAfterUpdateDic.Has(file);
    }

    /// <summary>The bundle and all that it needs have been fetched.</summary>
    public bool AllDepABsExist(string abName) =>
        GetMissingABsCount() == 0 ||
        !IsMissingResourceFile(abName) &&
        !GlobalContext.resMgr.GetABDependencies(abName, true)!.Exists(IsMissingResourceFile);

    [Given] public List<string> GetMissingDepABs(string abName) => GetMissingABsCount() == 0
        ? []
        : [.. GlobalContext.resMgr.GetABDependencies(abName, true)!.Append(abName).Where(IsMissingResourceFile)];

    public void AddMissingResourceFile(VersionFile.FileInfoStruct fileInfo)
    {
        lock (mLock)
            (fileInfo.IsNeededFirst ? mCoreUpdateDic : mAfterUpdateDic).Add(fileInfo);
    }

    /// <summary>The file has come. While it came, a newer version may have begun to want another content.</summary>
    public void UpdateMissingResourceFile(VersionFile.FileInfoStruct fileInfo)
    {
        lock (mLock)
            foreach (MissingFiles files in (MissingFiles[])[mAfterUpdateDic, mCoreUpdateDic])
                if (files.Has(fileInfo))
                    files.Remove(fileInfo.name);
    }

    /// <summary>Those with a grade first, the smallest grade before all; the others stay as they are.</summary>
    public int CompareVersionFileInfo(VersionFile.FileInfoStruct? file1, VersionFile.FileInfoStruct? file2)
    {
        if (file1 is null || file2 is null)
            return 0;
        return Turn(file1).CompareTo(Turn(file2));

        static int Turn(VersionFile.FileInfoStruct file) => file.grade > 0 ? file.grade : int.MaxValue;
    }

    /// <summary>One of the two sets, and what its files weigh.</summary>
    private sealed class MissingFiles
    {
        public OrderedDictionary<string, VersionFile.FileInfoStruct> Files { get; } = [];
        public long Size { get; private set; }

        /// <summary>With the same content.</summary>
        public bool Has(VersionFile.FileInfoStruct file) =>
            GlobalContext.verMgr.CheckMD5(Files.GetValueOrDefault(file.name)?.md5, file.md5);

        public void Add(VersionFile.FileInfoStruct file)
        {
            if (Files.TryAdd(file.name, file))
                Size += file.size;
        }

        public void Remove(string name)
        {
            if (Files.Remove(name, out VersionFile.FileInfoStruct? file))
                Size -= file.size;
        }

        public void Clear()
        {
            Files.Clear();
            Size = 0;
        }
    }
}
