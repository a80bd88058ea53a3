using System.Collections.Concurrent;

namespace Kestrun.Server;

/// <summary>A login that the login server has granted.</summary>
public sealed record Session(int Id, string User, string Door, byte[] Secret)
{
    private int mLastIndex;

    /// <summary>A handshake counts only with a higher number than all before, so that none can be repeated.</summary>
    public bool TryUse(int index)
    {
        lock (this)
        {
            if (index <= mLastIndex)
                return false;
            mLastIndex = index;
            return true;
        }
    }
}

/// <summary>What the login server tells the logic server.</summary>
public sealed class Sessions
{
    /// <summary>Older ones are forgotten.</summary>
    private const int MOST = 10_000;

    private readonly ConcurrentDictionary<int, Session> mAll = new();
    private int mLastId;

    public Session Open(string user, string door, byte[] secret)
    {
        var session = new Session(Interlocked.Increment(ref mLastId), user, door, secret);
        mAll[session.Id] = session;
        mAll.TryRemove(session.Id - MOST, out _);
        return session;
    }

    public Session? Find(int id) => mAll.GetValueOrDefault(id);
}
