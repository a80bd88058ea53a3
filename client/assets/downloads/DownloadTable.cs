using System.Diagnostics.CodeAnalysis;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// What the threads of <see cref="HttpDownloadMgr"/> share: which files wait, which are on their way and which have come.
/// Each call takes the lock, and none waits for anything else while it has it.
/// </summary>
/// <param name="start">Begins a transfer. The second argument says that it is a worker's.</param>
internal sealed partial class DownloadTable(Func<FileInfoStruct, bool, SWebClient> start)
{
    /// <summary>So many tries may fail before anybody hears of it.</summary>
    private const int QUIET_TRIES = 3;

    private readonly Lock mLock = new();
    /// <summary>What the workers take from.</summary>
    private readonly List<FileInfoStruct> mTasks = [];
    /// <summary>What is left to be started of the main thread's batch.</summary>
    private readonly List<FileInfoStruct> mQueue = [];
    /// <summary>What hasn't come whole of that batch.</summary>
    private readonly List<FileInfoStruct> mOpen = [];
    /// <summary>Nobody else may fetch these.</summary>
    private readonly HashSet<string> mUnderWay = [];
    private readonly List<SWebClient> mClients = [];
    /// <summary>Transfers that have ended, while it is seen to their files.</summary>
    private readonly HashSet<SWebClient> mClaimed = [];
    /// <summary>Failed tries, and when the next one may come.</summary>
    private readonly Dictionary<string, (int Count, double Due)> mFailures = [];
    /// <summary>In their place, and waiting for the main thread.</summary>
    private readonly Queue<FileInfoStruct> mDone = [];
    private bool mIsResting = true;
    private bool mIsHotUpdate;

    /// <summary>The workers start nothing.</summary>
    public bool IsResting
    {
        get
        {
            lock (mLock)
                return mIsResting;
        }
        set
        {
            lock (mLock)
                mIsResting = value;
        }
    }

    /// <summary>The main thread's batch is the hot update. Ends by itself with the last file.</summary>
    public bool IsHotUpdate
    {
        get
        {
            lock (mLock)
                return mIsHotUpdate;
        }
        set
        {
            lock (mLock)
                mIsHotUpdate = value;
        }
    }

    /// <summary>Takes in a batch for which the main thread starts the transfers.</summary>
    public void Add(DownloadBatch batch, List<FileInfoStruct> files)
    {
        lock (mLock)
        {
            Show(batch);
            foreach (FileInfoStruct file in files)
            {
                file.downloadId = batch.Id;
                mQueue.Add(file);
                mOpen.Add(file);
                mTasks.Remove(file);
            }
        }
    }

    /// <summary>Takes in a batch for the workers. Files that wait for them already stay where they are.</summary>
    /// <param name="last">The batch whose place it takes.</param>
    public void AddTasks(DownloadBatch batch, List<FileInfoStruct> files, bool areFirst, long last)
    {
        lock (mLock)
        {
            mBatches.Remove(last);
            Show(batch);
            foreach (FileInfoStruct file in files)
                file.downloadId = batch.Id;
            Dictionary<string, FileInfoStruct> wanted = files.ToDictionary(file => file.name);
            for (int i = 0; i < mTasks.Count; i++)
                if (wanted.Remove(mTasks[i].name, out FileInfoStruct? file))
                    mTasks[i] = file;
            mTasks.InsertRange(areFirst ? 0 : mTasks.Count, files.Where(file => wanted.ContainsKey(file.name)));
        }
    }

    /// <summary>Puts a file before all others.</summary>
    public void AddTask(FileInfoStruct file)
    {
        lock (mLock)
            mTasks.Insert(0, file);
    }

    /// <summary>The workers' next file that is still wanted; null when there is none now.</summary>
    public FileInfoStruct? TakeTask()
    {
        lock (mLock)
        {
            while (TakeNext(mTasks) is { } file)
                if (GlobalContext.verMgr.IsMissing(file))
                    return file;
            return null;
        }
    }

    /// <param name="most">Transfers at a time.</param>
    /// <returns>False when a worker has nothing to start now.</returns>
    public bool StartTask(int most, CancellationToken end)
    {
        lock (mLock)
        {
            if (mIsResting || end.IsCancellationRequested || mClients.Count >= most || TakeTask() is not { } file)
                return false;
            Start(file, true);
            return true;
        }
    }

    /// <summary>Starts the next transfer of the main thread's batch, if it is time for one.</summary>
    /// <returns>False when every file has come whole.</returns>
    public bool StartNext(int most)
    {
        lock (mLock)
        {
            if (mClients.Count >= most)
                return true;
            // A file that a worker was fetching may have gone back to the workers' list.
            if (mQueue.Count == 0 && mUnderWay.Count == 0)
                mQueue.AddRange(mOpen);
            if (TakeNext(mQueue) is { } file)
                Start(file, false);
            return mOpen.Count > 0;
        }
    }

    /// <summary>
    /// A transfer has ended. Nobody else fetches its file until <see cref="Succeed"/> or <see cref="Fail"/> says how it
    /// went.
    /// </summary>
    /// <returns>False for one that was dropped.</returns>
    public bool Claim(SWebClient client)
    {
        lock (mLock)
            return mClients.Remove(client) && mClaimed.Add(client);
    }

    /// <summary>The file is in its place.</summary>
    public void Succeed(SWebClient client)
    {
        FileInfoStruct file = client.fileInfo;
        lock (mLock)
        {
            mClaimed.Remove(client);
            mDone.Enqueue(file);
            mUnderWay.Remove(file.name);
            mFailures.Remove(file.name);
            if (mTrouble?.File == file.name)
                mTrouble = null;
            bool wasOpen = mOpen.Count > 0;
            // Whoever else waits for it needn't fetch it again.
            foreach (List<FileInfoStruct> waiting in (ReadOnlySpan<List<FileInfoStruct>>)[mTasks, mQueue, mOpen])
                waiting.RemoveAll(other => other.name == file.name && GlobalContext.verMgr.CheckMD5(other.md5, file.md5));
            if (wasOpen && mOpen.Count == 0)
                mIsHotUpdate = false;
        }
    }

    /// <summary>The file has to be fetched again, unless that was tried often enough.</summary>
    /// <param name="problem">The text for the player, if he waits for it.</param>
    /// <returns>Whether somebody should hear of it.</returns>
    public bool Fail(SWebClient client, int mostTries, int problem)
    {
        FileInfoStruct file = client.fileInfo;
        lock (mLock)
        {
            if (!mClaimed.Remove(client))
            {
                // Dropped at the last moment.
                mUnderWay.Remove(file.name);
                return false;
            }
            int tries = mFailures.GetValueOrDefault(file.name).Count;
            bool isGivenUp = tries >= mostTries;
            if (!isGivenUp)
            {
                tries++;
                mFailures[file.name] = (tries, Time.RealNow + RetryDelay.After(tries));
                mUnderWay.Remove(file.name);
                if (client.isInChildThread)
                    mTasks.Insert(0, file);
                else
                    mQueue.Add(file);
            }
            bool isNews = tries > QUIET_TRIES;
            if (isNews && (isGivenUp || !client.isInChildThread))
                mTrouble = (file.name, problem);
            return isNews;
        }
    }

    /// <summary>A file that nobody counts has come.</summary>
    public void AddDone(FileInfoStruct file)
    {
        lock (mLock)
            mDone.Enqueue(file);
    }

    /// <summary>The next file that has come, for the main thread.</summary>
    public bool TryTakeDone([NotNullWhen(true)] out FileInfoStruct? file)
    {
        lock (mLock)
            return mDone.TryDequeue(out file);
    }

    /// <summary>Drops every transfer and the main thread's batch. The workers' list stays.</summary>
    public void Drop()
    {
        lock (mLock)
        {
            foreach (SWebClient client in mClients)
            {
                mFailures.Remove(client.fileInfo.name);
                client.Dispose();
            }
            mClients.Clear();
            mUnderWay.Clear();
            // It is too late to stop these.
            mUnderWay.UnionWith(mClaimed.Select(client => client.fileInfo.name));
            mClaimed.Clear();
            mQueue.Clear();
            mOpen.Clear();
            mTrouble = null;
        }
    }

    /// <summary>Forgets what the last session wanted.</summary>
    public void Clear()
    {
        lock (mLock)
        {
            mTasks.Clear();
            mBatches.Clear();
            mFailures.Clear();
            mIsHotUpdate = false;
        }
    }

    private void Start(FileInfoStruct file, bool isWorkers)
    {
        mUnderWay.Add(file.name);
        mClients.Add(start(file, isWorkers));
    }

    /// <summary>The first file that nobody fetches, and that hasn't failed just now.</summary>
    private FileInfoStruct? TakeNext(List<FileInfoStruct> files)
    {
        int index = files.FindIndex(file => !mUnderWay.Contains(file.name) &&
            (!mFailures.TryGetValue(file.name, out (int Count, double Due) tries) || tries.Due <= Time.RealNow));
        if (index < 0)
            return null;
        FileInfoStruct next = files[index];
        files.RemoveAt(index);
        return next;
    }
}
