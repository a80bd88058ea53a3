using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>A server that keeps the packets that it gets, and never answers.</summary>
internal sealed class SilentServer : IDisposable
{
    private readonly List<byte[]> mPackets = [];
    private readonly TcpService mService;

    public SilentServer() => mService = new TcpService(0, Listen);

    public int Port => mService.Port;

    public byte[][] Packets
    {
        get
        {
            lock (mPackets)
                return [.. mPackets];
        }
    }

    public void Dispose() => mService.Dispose();

    private async Task Listen(NetworkStream stream, CancellationToken end)
    {
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        while (true)
        {
            await stream.ReadExactlyAsync(head, end);
            byte[] packet = new byte[LogicPacket.ReadLength(head)];
            await stream.ReadExactlyAsync(packet, end);
            lock (mPackets)
                mPackets.Add(packet);
        }
    }
}
