using System.Net;
using System.Net.Sockets;

namespace Kestrun.Tests;

/// <summary>
/// Gives the threads of local servers time to run. The client gives up on a server after some seconds of its own clock, which runs
/// faster in tests than in reality, so on a busy machine it could give up before the server's threads have run at all. A test
/// that waits for a round trip over a local connection in each frame prevents that.
/// </summary>
internal static class LoopbackEcho
{
    private static readonly byte[] mMessage = [0];
    private static readonly Lazy<Socket> mClient = new(Connect);

    /// <summary>Sends a byte over a local connection, and waits until it comes back.</summary>
    public static void WaitForRoundTrip()
    {
        lock (mMessage)
        {
            mClient.Value.Send(mMessage);
            mClient.Value.Receive(mMessage);
        }
    }

    private static Socket Connect()
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        var client = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        client.Connect(listener.LocalEndpoint);
        Socket server = listener.AcceptSocket();
        server.NoDelay = true;
        _ = Task.Run(() => SendBack(server));
        return client;
    }

    private static async Task SendBack(Socket server)
    {
        var message = new byte[1];
        while (await server.ReceiveAsync(message) > 0)
            await server.SendAsync(message);
    }
}
