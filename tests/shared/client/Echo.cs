using System.Net;
using System.Net.Sockets;

namespace Kestrun.Tests;

/// <summary>
/// The tests' frames pass faster than those of players, and what waits for a server gives up after so many of them. On a busy machine
/// it would do so before the server's threads have had a turn. Whoever waits for an echo gives them one.
/// </summary>
internal static class Echo
{
    private static readonly byte[] mCall = [0];
    private static readonly Lazy<Socket> mNear = new(Begin);

    public static void Wait()
    {
        lock (mCall)
        {
            mNear.Value.Send(mCall);
            mNear.Value.Receive(mCall);
        }
    }

    private static Socket Begin()
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        var near = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        near.Connect(listener.LocalEndpoint);
        Socket far = listener.AcceptSocket();
        far.NoDelay = true;
        _ = Task.Run(() => Answer(far));
        return near;
    }

    private static async Task Answer(Socket far)
    {
        var call = new byte[1];
        while (await far.ReceiveAsync(call) > 0)
            await far.SendAsync(call);
    }
}
