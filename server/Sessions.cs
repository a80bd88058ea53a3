using System.Collections.Concurrent;

namespace Kestrun.Server;

/// <summary>A login that the login server has granted.</summary>
public sealed record Session(int Id, string User, string ServerName, byte[] Secret)
{
    private int mLastIndex;

    /// <summary>
    /// Accepts the number of a handshake only if it is higher than the numbers of all earlier ones, so that a recorded
    /// handshake can't be used again.
    /// </summary>
    public bool TryUseHandshake(int index)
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

/// <summary>The sessions that the login server has opened. The logic server looks them up here.</summary>
public sealed class Sessions
{
    /// <summary>The highest number of sessions to keep. Older ones are removed.</summary>
    private const int MAX_SESSIONS = 10_000;

    private readonly ConcurrentDictionary<int, Session> mSessions = new();
    private int mLastId;

    public Session Open(string user, string serverName, byte[] secret)
    {
        var session = new Session(Interlocked.Increment(ref mLastId), user, serverName, secret);
        mSessions[session.Id] = session;
        // The IDs of sessions count up, so this is the oldest one.
        mSessions.TryRemove(session.Id - MAX_SESSIONS, out _);
        return session;
    }

    public Session? Find(int id) => mSessions.GetValueOrDefault(id);
}
