namespace Kestrun.Game;

/// <content>
/// The files that are still to be downloaded. There are two sets: the core files, which are needed before the player can
/// play, and the background files, which are downloaded while the player plays. Download threads use the sets too, so
/// they share a lock with the record of downloads.
/// </content>
public sealed partial class VersionMgr
{
    private readonly Lock mLock = new();
    /// <summary>The missing background files.</summary>
    private readonly MissingFiles mAfterUpdateDic = new();
    /// <summary>The missing core files.</summary>
    private readonly MissingFiles mCoreUpdateDic = new();

    public List<VersionFile.FileInfoStruct> GetCoreUpdateList()
    {
        lock (mLock)
            return [.. mCoreUpdateDic.Files.Values];
    }

    /// <summary>Returns the missing background files in the order of their download.</summary>
    public List<VersionFile.FileInfoStruct> GetAfterUpdateList()
    {
        var comparer = Comparer<VersionFile.FileInfoStruct>.Create(CompareVersionFileInfo);
        lock (mLock)
            return [.. mAfterUpdateDic.Files.Values.Order(comparer)];
    }

    /// <summary>Returns the total size of the missing background files in bytes.</summary>
    public long GetAfterUpdateSize()
    {
        lock (mLock)
            return mAfterUpdateDic.Size;
    }

    /// <summary>Returns the number of missing background files.</summary>
    public int GetMissingABsCount()
    {
        lock (mLock)
            return mAfterUpdateDic.Files.Count;
    }

    /// <summary>True if a background file of this name is missing.</summary>
    public bool IsMissingResourceFile(string fileName)
    {
        lock (mLock)
            return mAfterUpdateDic.Files.ContainsKey(fileName);
    }

    /// <summary>
    /// True if a background file with this name and checksum is missing. A newer version may require other content.
    /// </summary>
    public bool IsContentMissing(VersionFile.FileInfoStruct file)
    {
        lock (mLock)
            return mAfterUpdateDic.ContainsSameVersion(file);
    }

    /// <summary>True if neither the bundle nor any of its dependencies is missing.</summary>
    public bool AllDepABsExist(string abName)
    {
        if (GetMissingABsCount() == 0)
            return true;
        if (IsMissingResourceFile(abName))
            return false;
        List<string> dependencies = GlobalContext.resMgr.GetABDependencies(abName, allDependencies: true)!;
        return !dependencies.Exists(IsMissingResourceFile);
    }

    [Given]
    public List<string> GetMissingDepABs(string abName)
    {
        if (GetMissingABsCount() == 0)
            return [];
        List<string> dependencies = GlobalContext.resMgr.GetABDependencies(abName, allDependencies: true)!;
        return [.. dependencies.Append(abName).Where(IsMissingResourceFile)];
    }

    public void AddMissingResourceFile(VersionFile.FileInfoStruct fileInfo)
    {
        MissingFiles files = fileInfo.IsNeededBeforePlay ? mCoreUpdateDic : mAfterUpdateDic;
        lock (mLock)
            files.Add(fileInfo);
    }

    /// <summary>
    /// Removes a downloaded file from the missing ones. Does nothing if a newer version requires other content by now.
    /// </summary>
    public void UpdateMissingResourceFile(VersionFile.FileInfoStruct fileInfo)
    {
        lock (mLock)
        {
            if (mAfterUpdateDic.ContainsSameVersion(fileInfo))
                mAfterUpdateDic.Remove(fileInfo.name);
            if (mCoreUpdateDic.ContainsSameVersion(fileInfo))
                mCoreUpdateDic.Remove(fileInfo.name);
        }
    }

    /// <summary>
    /// Compares two background files: the one with the lower grade comes first, but files with grade 0 come last.
    /// </summary>
    public int CompareVersionFileInfo(VersionFile.FileInfoStruct? file1, VersionFile.FileInfoStruct? file2)
    {
        if (file1 is null || file2 is null)
            return 0;
        return GetRank(file1).CompareTo(GetRank(file2));

        static int GetRank(VersionFile.FileInfoStruct file) => file.grade > 0 ? file.grade : int.MaxValue;
    }

    /// <summary>A set of missing files and their total size.</summary>
    private sealed class MissingFiles
    {
        public OrderedDictionary<string, VersionFile.FileInfoStruct> Files { get; } = [];
        /// <summary>Bytes.</summary>
        public long Size { get; private set; }

        /// <summary>True if the set has a file with the same name and checksum.</summary>
        public bool ContainsSameVersion(VersionFile.FileInfoStruct file)
        {
            string? md5 = Files.GetValueOrDefault(file.name)?.md5;
            return AreChecksumsEqual(md5, file.md5);
        }

        public void Add(VersionFile.FileInfoStruct file)
        {
            bool isNew = Files.TryAdd(file.name, file);
            if (isNew)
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
