/*
 * Accepts clients and stores each packet as raw bytes without answering, so that tests can see how
 * the client copes with silence or inspect what it sent. ReceivePackets adds to mPackets while a
 * test may be reading Packets, so both lock the list. ReadRequests decodes the stored packets only
 * when asked.
 */
using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>A server that keeps the packets that it receives, and never replies.</summary>
internal sealed class SilentServer : IDisposable
{
    /// <summary>The key of a client that hasn't logged in.</summary>
    private static readonly byte[] mNoKey = new byte[8];

    private readonly List<byte[]> mPackets = [];
    private readonly TcpService mService;

    public SilentServer() => mService = new TcpService(0, ReceivePackets);

    public int Port => mService.Port;

    public byte[][] Packets
    {
        get
        {
            // The copy lets callers enumerate the packets while new ones arrive.
            lock (mPackets)
                return [.. mPackets];
        }
    }

    /// <summary>Returns the requests that the server has received. The client must not have logged in before.</summary>
    public List<(string Name, SpObject Content)> ReadRequests()
    {
        // Declares the header that Decode expects in front of each message. The protocols
        // themselves come from the client's own files.
        SpRpc schemas = SpRpc.Create(".package {\n type 0 : integer\n}", "package")!;
        schemas.Attach(string.Concat(ResourceDefine.protoDefines.Select(name => ResourceHelper.LoadTxt($"Proto/{name}.txt"))));
        return [.. Packets.Select(packet => ReadRequest(schemas, LogicPacket.ReadRequest(packet, mNoKey)))];
    }

    private static (string, SpObject) ReadRequest(SpRpc schemas, LogicPacket.Request request)
    {
        byte[] body = request.Body.ToArray();
        var unpacked = new SpStream(LogicPacket.MAX_PACK_LENGTH);
        Assert.True(SpPacker.Unpack(new SpStream(body, 0, body.Length, body.Length), unpacked));
        // Decoding starts at the current position, so go back to the first unpacked byte.
        unpacked.Position = 0;
        SpRpcResult result = schemas.Decode(unpacked, request.Tag);
        return (result.Protocol!.Name, result.Arg!);
    }

    public void Dispose() => mService.Dispose();

    private async Task ReceivePackets(NetworkStream client, CancellationToken end)
    {
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        while (true)
        {
            // Throws when the client disconnects or the token is cancelled, which is the only way
            // out of the loop.
            await client.ReadExactlyAsync(head, end);
            byte[] packet = new byte[LogicPacket.ReadLength(head)];
            await client.ReadExactlyAsync(packet, end);
            lock (mPackets)
                mPackets.Add(packet);
        }
    }
}
