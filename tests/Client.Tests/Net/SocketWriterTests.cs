using System.Net;
using System.Net.Sockets;

namespace Kestrun.Tests.Net;

public sealed class SocketWriterTests
{
    private const int SMALL = 4096;

    [Fact]
    public void A_server_that_reads_nothing_holds_up_nobody_and_is_given_up_in_the_end()
    {
        using var listener = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
        listener.ReceiveBufferSize = SMALL;
        listener.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        listener.Listen();
        using var client = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
        client.SendBufferSize = SMALL;
        client.Connect(listener.LocalEndPoint!);
        using Socket server = listener.Accept();
        var writer = new SocketWriter(client, error => Assert.Fail(error.Message));

        // Far more than the system takes; a sender that waits would wait here for ever.
        byte[] sent = new byte[200_000];
        new Random(1).NextBytes(sent);
        for (int i = 0; i < sent.Length; i += 1000)
            writer.Send(sent.AsSpan(i, 1000));
        byte[] received = new byte[sent.Length];
        using var stream = new NetworkStream(server);
        stream.ReadExactly(received);
        Assert.Equal(sent, received);

        // Nobody reads them, so there is an end to what may wait.
        Assert.Throws<IOException>(() =>
        {
            for (int i = 0; i < 1000; i++)
                writer.Send(sent);
        });
    }
}
