/*
 * Serves fixed bytes on a local port, to test how a client copes with them. The constructor starts
 * a loop that takes one caller after another until Dispose stops the listener. With held text, an
 * answer pauses until Release.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Engine.Tests.Platform;

/// <summary>Answers every connection with the same bytes, right or wrong, then closes it.</summary>
internal sealed class AnswerServer : IDisposable
{
    /// <summary>
    /// Port 0 lets the system pick a free one, which Address reads after the start.
    /// </summary>
    private readonly TcpListener mListener = new(IPAddress.Loopback, 0);
    private readonly TaskCompletionSource mRelease = new();

    /// <param name="held">What is sent only after <see cref="Release"/>.</param>
    public AnswerServer(string answer, string held = "")
    {
        mListener.Start();
        _ = Serve(answer, held);
    }

    public string Address => $"http://127.0.0.1:{((IPEndPoint)mListener.LocalEndpoint).Port}/";
    public string Asked { get; private set; } = "";

    /// <summary>
    /// May be called again, as Dispose does: only the first call counts, and later callers get the
    /// held text without a pause.
    /// </summary>
    public void Release() => mRelease.TrySetResult();

    public void Dispose()
    {
        Release();
        mListener.Stop();
    }

    private async Task Serve(string answer, string held)
    {
        byte[] buffer = new byte[4096];
        while (true)
        {
            try
            {
                using TcpClient caller = await mListener.AcceptTcpClientAsync();
                NetworkStream stream = caller.GetStream();
                Asked = Encoding.UTF8.GetString(buffer, 0, await stream.ReadAsync(buffer));
                await stream.WriteAsync(Encoding.UTF8.GetBytes(answer));
                if (held.Length == 0)
                    continue;
                await mRelease.Task;
                await stream.WriteAsync(Encoding.UTF8.GetBytes(held));
            }
            catch (IOException)
            {
                // The caller hung up first.
            }
            catch (Exception e) when (e is SocketException or ObjectDisposedException)
            {
                // Stopping the listener makes the pending accept throw, which ends the loop.
                return;
            }
        }
    }
}
