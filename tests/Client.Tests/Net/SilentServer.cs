using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>A server that keeps the packets that it gets, and never answers.</summary>
internal sealed class SilentServer : IDisposable
{
    private static readonly byte[] mNoKey = new byte[8];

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

    /// <summary>What it was asked so far, by a client without a session's secret.</summary>
    public List<(string Name, SpObject Content)> ReadRequests()
    {
        SpRpc schemas = SpRpc.Create(".package {\n type 0 : integer\n}", "package")!;
        schemas.Attach(string.Concat(ResourceDefine.protoDefines.Select(name => ResourceHelper.LoadTxt($"Proto/{name}.txt"))));
        return [.. Packets.Select(packet => Read(schemas, LogicPacket.ReadRequest(packet, mNoKey)))];
    }

    private static (string, SpObject) Read(SpRpc schemas, LogicPacket.Request request)
    {
        byte[] body = request.Body.ToArray();
        var plain = new SpStream(LogicPacket.MAX_PACK_LENGTH);
        Assert.True(SpPacker.Unpack(new SpStream(body, 0, body.Length, body.Length), plain));
        plain.Position = 0;
        SpRpcResult result = schemas.Decode(plain, request.Tag);
        return (result.Protocol!.Name, result.Arg!);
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
