using System.Net;
using System.Net.Sockets;

namespace Kestrun.Server;

/// <summary>
/// Accepts TCP connections on the loopback interface, and handles each in a task of its own. The servers are made for
/// playing and testing on one machine, and can't be reached from anywhere else.
/// </summary>
public sealed class TcpService : IDisposable
{
    /// <summary>
    /// The highest number of open connections. Without this limit, the operating system could run out of connections,
    /// which would end the whole process.
    /// </summary>
    public const int MAX_CONNECTIONS = 400;

    private static readonly TimeSpan mRetryDelay = TimeSpan.FromMilliseconds(100);
    /// <summary>
    /// The time between two new connections while <see cref="MAX_CONNECTIONS"/> are open. The delay gives each client a
    /// chance to log in, even if many connect at once.
    /// </summary>
    private static readonly TimeSpan mDelayWhenFull = TimeSpan.FromMilliseconds(1);

    private readonly TcpListener mListener;
    private readonly Func<NetworkStream, CancellationToken, Task> mHandleClient;
    private readonly CancellationTokenSource mEnd = new();
    /// <summary>Counts the open connections, plus one for the service itself.</summary>
    private readonly CountdownEvent mOpenConnections = new(1);
    private readonly Lock mLock = new();
    /// <summary>Connections that haven't logged in yet, the oldest first.</summary>
    private readonly LinkedList<Socket> mWaitingForLogin = [];
    private readonly HashSet<Socket> mLoggedIn = [];

    /// <param name="port">0 for any free port.</param>
    /// <param name="handleClient">Communicates with one client. When it returns, the connection is closed.</param>
    public TcpService(int port, Func<NetworkStream, CancellationToken, Task> handleClient)
    {
        mHandleClient = handleClient;
        mListener = new TcpListener(IPAddress.Loopback, port);
        mListener.Start();
        Port = ((IPEndPoint)mListener.LocalEndpoint).Port;
        _ = Task.Run(AcceptConnections);
    }

    public int Port { get; }

    /// <summary>Receives the reason when a client is disconnected because of an error.</summary>
    public Action<string> Report { get; set; } = Terminal.WriteLine;

    /// <summary>Marks a client as logged in. From then on, new connections can't take its place.</summary>
    public void MarkLoggedIn(NetworkStream client)
    {
        lock (mLock)
        {
            if (mWaitingForLogin.Remove(client.Socket))
                mLoggedIn.Add(client.Socket);
        }
    }

    private bool IsFull
    {
        get
        {
            lock (mLock)
                return mLoggedIn.Count + mWaitingForLogin.Count >= MAX_CONNECTIONS;
        }
    }

    /// <summary>Stops the service, and waits until all connections are closed.</summary>
    public void Dispose()
    {
        if (mEnd.IsCancellationRequested)
            return;
        mEnd.Cancel();
        mListener.Dispose();
        mOpenConnections.Signal();
        mOpenConnections.Wait();
    }

    private async Task AcceptConnections()
    {
        while (!mEnd.IsCancellationRequested)
        {
            try
            {
                if (IsFull)
                    await Task.Delay(mDelayWhenFull, mEnd.Token);
                Socket client = await mListener.AcceptSocketAsync(mEnd.Token);
                // TryAddCount fails if the service has just ended.
                bool isAccepted = TryMakeRoomAndAdd(client) && mOpenConnections.TryAddCount();
                if (isAccepted)
                    _ = Task.Run(() => HandleConnection(client));
                else
                    client.Dispose();
            }
            catch (Exception e) when (e is OperationCanceledException or ObjectDisposedException)
            {
                // The service has ended.
                return;
            }
            catch (SocketException)
            {
                // The client has disconnected already, or the system has no connection left. Wait a moment before the next one.
                await Task.Delay(mRetryDelay, mEnd.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            }
        }
    }

    /// <summary>
    /// Adds a new connection. If there are too many, the client that has waited longest without logging in is
    /// disconnected. Returns false if all other clients have logged in.
    /// </summary>
    private bool TryMakeRoomAndAdd(Socket client)
    {
        lock (mLock)
        {
            // Make room by disconnecting the client that has waited longest for its login.
            if (IsFull)
            {
                LinkedListNode<Socket>? oldest = mWaitingForLogin.First;
                if (oldest is null)
                    return false;
                mWaitingForLogin.Remove(oldest);
                oldest.Value.Dispose();
            }
            mWaitingForLogin.AddLast(client);
            return true;
        }
    }

    private async Task HandleConnection(Socket client)
    {
        try
        {
            client.NoDelay = true;
            await using var stream = new NetworkStream(client, ownsSocket: true);
            await mHandleClient(stream, mEnd.Token);
        }
        catch (Exception e) when (e is OperationCanceledException or IOException or ObjectDisposedException or SocketException)
        {
            // The client has disconnected, or the service is stopping.
        }
        catch (Exception e)
        {
            // For invalid data from a client, the message is enough. Any other exception is an error of the server
            // and needs its stack trace.
            string reason = e is InvalidDataException or FormatException ? e.Message : e.ToString();
            Report($"A client was disconnected: {reason}");
        }
        finally
        {
            lock (mLock)
            {
                mWaitingForLogin.Remove(client);
                mLoggedIn.Remove(client);
            }
            mOpenConnections.Signal();
        }
    }
}
