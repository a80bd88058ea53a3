using System.Buffers.Binary;

namespace Kestrun.Game;

/// <content>Requests. A packet holds session, tag, body and a running number; its first bytes are masked.</content>
public partial class ProtoManager
{
    private const int SESSION_LENGTH = 4;
    private const int TAG_LENGTH = 2;
    private const int TAIL_LENGTH = 4;
    private const int PACK_HEAD_LENGTH = SESSION_LENGTH + TAG_LENGTH + TAIL_LENGTH;
    private const int MAX_PACK_LENGTH = 4096;
    /// <summary>The server expects it so. It hides nothing from anybody who looks.</summary>
    private const int CRYPT_SIZE = 32;

    private readonly byte[] mSendBuff = new byte[MAX_PACK_LENGTH];
    private readonly SpStream mSendStream = new(MAX_PACK_LENGTH);
    /// <summary>The last running number. The handshake takes one too.</summary>
    private int mAtomIndex;
    private int mSessionId;

    /// <summary>Sends a request of a known protocol.</summary>
    /// <param name="args">Stays the caller's.</param>
    /// <returns>Its session, or 0 when it can't be sent.</returns>
    public int SendProto(string proto, SpObject? args)
    {
        if (mRpc is null)
            return 0;
        mSendStream.ClearBuffer();
        int session = ++mSessionId;
        if (!mRpc.Request(proto, args, session, mSendStream, withHeader: false))
        {
            LogHelper.Error($"request proto failure: {proto}");
            return 0;
        }

        int length = mSendStream.Length;
        if (length > MAX_PACK_LENGTH - PACK_HEAD_LENGTH)
            LogHelper.Error($"data length too large:{session},{length}");
        else if (!IsTag(mSendStream.tag))
            LogHelper.Error($"tag id is overflow:{mSendStream.tag}");
        else
        {
            SendProtoData(session, mSendStream.tag, mSendStream.Buffer, length);
            return session;
        }

        mRpc.Forget(session);
        return 0;
    }

    /// <summary>Sends a body that the scripts have encoded and packed themselves; they get the reply.</summary>
    /// <returns>Its session, or 0 when it can't be sent.</returns>
    public int SendProto(int tag, byte[] buff)
    {
        if (buff.Length > MAX_PACK_LENGTH - PACK_HEAD_LENGTH)
        {
            LogHelper.Error($"data length too large:{buff.Length}");
            return 0;
        }

        if (!IsTag(tag))
        {
            LogHelper.Error($"tag id is overflow:{tag}");
            return 0;
        }

        int session = ++mSessionId;
        SendProtoData(session, tag, buff, buff.Length);
        mSessionLuaList.Add(session);
        return session;
    }

    public void SendProtoData(int sessionId, int tagId, byte[] buff, int length)
    {
        Span<byte> packet = mSendBuff.AsSpan(0, length + PACK_HEAD_LENGTH);
        BinaryPrimitives.WriteInt32BigEndian(packet, sessionId);
        BinaryPrimitives.WriteUInt16BigEndian(packet[SESSION_LENGTH..], (ushort)tagId);
        buff.AsSpan(0, length).CopyTo(packet[(SESSION_LENGTH + TAG_LENGTH)..]);
        BinaryPrimitives.WriteInt32BigEndian(packet[^TAIL_LENGTH..], ++mAtomIndex);

        byte[] key = GlobalContext.loginManager.cryptKey;
        for (int i = 0; i < packet.Length && i < CRYPT_SIZE; i++)
            packet[i] ^= key[i % key.Length];
        GlobalContext.networkManager.Send(mSendBuff, packet.Length);
    }

    private static bool IsTag(int tag) => tag is >= 0 and <= ushort.MaxValue;
}
