using System.Net;
using System.Net.Sockets;

namespace Kestrun.Server;

/// <summary>
/// Listens on the loopback and serves each connection by itself. These servers are for playing and testing on one
/// machine: nobody else reaches them.
/// </summary>
public sealed class TcpService : IDisposable
{
    /// <summary>Connections at a time. Where the system has no more to give, the whole process ends.</summary>
    public const int MOST = 400;

    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(100);
    /// <summary>Between two who come while all places are taken: so a flood leaves each of them time to log in.</summary>
    private static readonly TimeSpan mStep = TimeSpan.FromMilliseconds(1);

    private readonly TcpListener mListener;
    private readonly Func<NetworkStream, CancellationToken, Task> mServe;
    private readonly CancellationTokenSource mEnd = new();
    /// <summary>The connections, and the service itself.</summary>
    private readonly CountdownEvent mRunning = new(1);
    private readonly Lock mLock = new();
    /// <summary>Those who haven't said yet who they are, in the order in which they came.</summary>
    private readonly LinkedList<Socket> mStrangers = [];
    private readonly HashSet<Socket> mGuests = [];

    /// <param name="port">0 for one that the system chooses.</param>
    /// <param name="serve">Talks with one client; the connection ends with it.</param>
    public TcpService(int port, Func<NetworkStream, CancellationToken, Task> serve)
    {
        mServe = serve;
        mListener = new TcpListener(IPAddress.Loopback, port);
        mListener.Start();
        Port = ((IPEndPoint)mListener.LocalEndpoint).Port;
        _ = Task.Run(Accept);
    }

    public int Port { get; }

    /// <summary>Hears why a client was sent away.</summary>
    public Action<string> Report { get; set; } = Terminal.Tell;

    /// <summary>He has said who he is: from now on nobody takes his place, however many come.</summary>
    public void Welcome(NetworkStream client)
    {
        lock (mLock)
        {
            if (mStrangers.Remove(client.Socket))
                mGuests.Add(client.Socket);
        }
    }

    private bool IsFull
    {
        get
        {
            lock (mLock)
                return mGuests.Count + mStrangers.Count >= MOST;
        }
    }

    /// <summary>Waits until every talk has come to its end.</summary>
    public void Dispose()
    {
        if (mEnd.IsCancellationRequested)
            return;
        mEnd.Cancel();
        mListener.Dispose();
        mRunning.Signal();
        mRunning.Wait();
    }

    private async Task Accept()
    {
        while (!mEnd.IsCancellationRequested)
        {
            try
            {
                if (IsFull)
                    await Task.Delay(mStep, mEnd.Token);
                Socket client = await mListener.AcceptSocketAsync(mEnd.Token);
                if (!MakeRoom(client) || !mRunning.TryAddCount())
                    client.Dispose();
                else
                    _ = Task.Run(() => Serve(client));
            }
            catch (Exception e) when (e is OperationCanceledException or ObjectDisposedException)
            {
                // The service has ended.
                return;
            }
            catch (SocketException)
            {
                // One who has gone already, or one too many for the system. The next may have more luck.
                await Task.Delay(mPause, mEnd.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            }
        }
    }

    /// <summary>Where all places are taken, whoever has kept silent for longest goes.</summary>
    private bool MakeRoom(Socket client)
    {
        lock (mLock)
        {
            if (IsFull)
            {
                if (mStrangers.First is not { } oldest)
                    return false;
                mStrangers.Remove(oldest);
                oldest.Value.Dispose();
            }
            mStrangers.AddLast(client);
            return true;
        }
    }

    private async Task Serve(Socket client)
    {
        try
        {
            client.NoDelay = true;
            await using var stream = new NetworkStream(client, ownsSocket: true);
            await mServe(stream, mEnd.Token);
        }
        catch (Exception e) when (e is OperationCanceledException or IOException or ObjectDisposedException or SocketException)
        {
            // The client has gone, or the service ends.
        }
        catch (Exception e)
        {
            // What a client says wrong is no news of this program.
            Report($"A client was sent away: {(e is InvalidDataException or FormatException ? e.Message : e)}");
        }
        finally
        {
            lock (mLock)
            {
                mStrangers.Remove(client);
                mGuests.Remove(client);
            }
            mRunning.Signal();
        }
    }
}
