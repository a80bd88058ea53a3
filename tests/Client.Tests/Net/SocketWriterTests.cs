using System.Net;
using System.Net.Sockets;

namespace Kestrun.Tests.Net;

public sealed class SocketWriterTests : IDisposable
{
    /// <summary>The size of the operating system's buffers. All tests send much more than that.</summary>
    private const int BUFFER_SIZE = 4096;

    private readonly Socket mClient = new(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
    private readonly Socket mServer;
    private readonly SocketWriter mWriter;

    public SocketWriterTests()
    {
        using var listener = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
        listener.ReceiveBufferSize = BUFFER_SIZE;
        listener.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        listener.Listen();
        mClient.SendBufferSize = BUFFER_SIZE;
        mClient.Connect(listener.LocalEndPoint!);
        mServer = listener.Accept();
        mWriter = new SocketWriter(mClient, error => Assert.Fail(error.Message));
    }

    public void Dispose()
    {
        mServer.Dispose();
        mClient.Dispose();
    }

    /// <summary>A writer that waits for the server would never return here, because nothing reads the data yet.</summary>
    [Fact]
    public void Sending_does_not_wait_until_the_server_reads()
    {
        byte[] sent = new byte[200_000];
        new Random(1).NextBytes(sent);
        for (int i = 0; i < sent.Length; i += 1000)
            mWriter.Send(sent.AsSpan(i, 1000));

        byte[] received = new byte[sent.Length];
        using var stream = new NetworkStream(mServer);
        stream.ReadExactly(received);

        Assert.Equal(sent, received);
    }

    [Fact]
    public void The_amount_of_waiting_data_is_limited()
    {
        byte[] data = new byte[200_000];

        // The server reads nothing, and these are 200 MB.
        Assert.Throws<IOException>(() =>
        {
            for (int i = 0; i < 1000; i++)
                mWriter.Send(data);
        });
    }
}
