using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Engine.Tests.Platform;

/// <summary>A web server that sends the same bytes to every connection, valid HTTP or not, and then closes it.</summary>
internal sealed class FixedResponseServer : IDisposable
{
    private readonly TcpListener mListener = new(IPAddress.Loopback, 0);
    private readonly TaskCompletionSource mRelease = new();

    /// <param name="delayedPart">The end of the response, which is sent only after <see cref="SendDelayedPart"/>.</param>
    public FixedResponseServer(string response, string delayedPart = "")
    {
        mListener.Start();
        _ = Serve(response, delayedPart);
    }

    public string Address => $"http://127.0.0.1:{((IPEndPoint)mListener.LocalEndpoint).Port}/";

    /// <summary>The text of the newest request, with its headers.</summary>
    public string LastRequest { get; private set; } = "";

    public void SendDelayedPart() => mRelease.TrySetResult();

    public void Dispose()
    {
        SendDelayedPart();
        mListener.Stop();
    }

    private async Task Serve(string response, string delayedPart)
    {
        byte[] buffer = new byte[4096];
        while (true)
        {
            try
            {
                using TcpClient client = await mListener.AcceptTcpClientAsync();
                NetworkStream stream = client.GetStream();
                int length = await stream.ReadAsync(buffer);
                LastRequest = Encoding.UTF8.GetString(buffer, 0, length);

                await stream.WriteAsync(Encoding.UTF8.GetBytes(response));
                if (delayedPart.Length == 0)
                    continue;
                await mRelease.Task;
                await stream.WriteAsync(Encoding.UTF8.GetBytes(delayedPart));
            }
            catch (IOException)
            {
                // The client closed the connection first.
            }
            catch (Exception e) when (e is SocketException or ObjectDisposedException)
            {
                return;
            }
        }
    }
}
