using System.Net;
using System.Net.Sockets;

namespace Kestrun.Server;

/// <summary>
/// Listens on the loopback and serves each connection by itself. These servers are for playing and testing on one
/// machine: nobody else reaches them.
/// </summary>
public sealed class TcpService : IDisposable
{
    private const int SEND_TIMEOUT = 2000;

    private readonly TcpListener mListener;
    private readonly Func<NetworkStream, CancellationToken, Task> mServe;
    private readonly CancellationTokenSource mEnd = new();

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

    public void Dispose()
    {
        mEnd.Cancel();
        mListener.Dispose();
    }

    private async Task Accept()
    {
        try
        {
            while (true)
            {
                Socket client = await mListener.AcceptSocketAsync(mEnd.Token);
                _ = Task.Run(() => Serve(client));
            }
        }
        catch (Exception e) when (e is OperationCanceledException or SocketException or ObjectDisposedException)
        {
            // The service has ended.
        }
    }

    private async Task Serve(Socket client)
    {
        client.NoDelay = true;
        // Whoever reads nothing must not keep the others waiting.
        client.SendTimeout = SEND_TIMEOUT;
        await using var stream = new NetworkStream(client, ownsSocket: true);
        try
        {
            await mServe(stream, mEnd.Token);
        }
        catch (Exception e) when (e is OperationCanceledException or IOException or ObjectDisposedException)
        {
            // The client has gone, or the service ends.
        }
        catch (Exception e)
        {
            Console.Error.WriteLine($"A client was sent away: {e}");
        }
    }
}
