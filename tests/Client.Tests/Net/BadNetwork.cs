using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>How a road treats what servers send.</summary>
public enum Travel
{
    Straight,
    /// <summary>Every byte alone.</summary>
    Bytes,
    /// <summary>Late, and together with what came meanwhile.</summary>
    Joined,
    /// <summary>Not at all.</summary>
    Never,
}

/// <summary>Lies between a client and a server, and is as bad as networks can be.</summary>
internal sealed class Road : IDisposable
{
    private readonly int mTarget;
    private readonly TcpService mService;

    public Road(int target)
    {
        mTarget = target;
        mService = new TcpService(0, Serve);
    }

    public int Port => mService.Port;
    public Travel Travel { get; set; }

    /// <summary>Cuts the next connection after so many pieces from the server; later ones hold.</summary>
    public int? CutAfter { get; set; }

    /// <summary>How often it has done so.</summary>
    public int Cuts { get; private set; }

    public void Dispose() => mService.Dispose();

    private async Task Serve(NetworkStream client, CancellationToken end)
    {
        int left = CutAfter ?? int.MaxValue;
        CutAfter = null;
        using var server = new TcpClient("127.0.0.1", mTarget) { NoDelay = true };
        _ = Travel == Travel.Never ? Task.CompletedTask : client.CopyToAsync(server.GetStream(), end);
        byte[] buffer = new byte[65536];
        for (; left > 0; left--)
        {
            if (Travel == Travel.Joined)
                await Task.Delay(30, end);
            int count = await server.GetStream().ReadAsync(buffer, end);
            if (count == 0)
                return;
            for (int i = 0; Travel == Travel.Bytes && i < count; i++)
            {
                await client.WriteAsync(buffer.AsMemory(i, 1), end);
                await Task.Delay(1, end);
            }

            if (Travel is Travel.Straight or Travel.Joined)
                await client.WriteAsync(buffer.AsMemory(0, count), end);
        }

        Cuts++;
    }
}
