using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>How a <see cref="BadNetwork"/> passes on what the server sends.</summary>
public enum Transfer
{
    Normal,
    /// <summary>Each byte arrives separately.</summary>
    SingleBytes,
    /// <summary>Data arrives late, and together with the data that was sent meanwhile.</summary>
    Joined,
    /// <summary>The client receives nothing. If it connects meanwhile, the server receives nothing either.</summary>
    Blocked,
}

/// <summary>Connects a client with a server on this machine, and can cause the faults of bad networks.</summary>
internal sealed class BadNetwork : IDisposable
{
    private readonly int mServerPort;
    private readonly TcpService mService;

    public BadNetwork(int serverPort)
    {
        mServerPort = serverPort;
        mService = new TcpService(0, PassOn);
    }

    /// <summary>The port to which the client connects.</summary>
    public int Port => mService.Port;
    public Transfer Transfer { get; set; }

    /// <summary>
    /// The number of messages from the server after which the next connection is interrupted. Later connections aren't
    /// interrupted. Null for no interruption.
    /// </summary>
    public int? InterruptAfter { get; set; }

    /// <summary>The number of connections that were interrupted.</summary>
    public int InterruptionCount { get; private set; }

    public void Dispose() => mService.Dispose();

    private async Task PassOn(NetworkStream client, CancellationToken end)
    {
        int remaining = InterruptAfter ?? int.MaxValue;
        InterruptAfter = null;
        using var server = new TcpClient("127.0.0.1", mServerPort) { NoDelay = true };
        if (Transfer != Transfer.Blocked)
            _ = client.CopyToAsync(server.GetStream(), end);

        byte[] buffer = new byte[65536];
        while (remaining > 0)
        {
            if (Transfer == Transfer.Joined)
                await Task.Delay(30, end);
            int count = await server.GetStream().ReadAsync(buffer, end);
            if (count == 0)
                return;

            if (Transfer == Transfer.SingleBytes)
                await SendSingleBytes(client, buffer.AsMemory(0, count), end);
            else if (Transfer != Transfer.Blocked)
                await client.WriteAsync(buffer.AsMemory(0, count), end);
            remaining--;
        }

        InterruptionCount++;
    }

    private static async Task SendSingleBytes(NetworkStream client, ReadOnlyMemory<byte> data, CancellationToken end)
    {
        for (int i = 0; i < data.Length; i++)
        {
            await client.WriteAsync(data.Slice(i, 1), end);
            await Task.Delay(1, end);
        }
    }
}
