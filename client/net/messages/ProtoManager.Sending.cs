namespace Kestrun.Game;

/// <content>Requests.</content>
public partial class ProtoManager
{
    private readonly byte[] mSendBuff = new byte[LogicPacket.MAX_PACK_LENGTH];
    private readonly SpStream mSendStream = new(LogicPacket.MAX_PACK_LENGTH);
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
        if (length > LogicPacket.MAX_BODY_LENGTH)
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
        if (buff.Length > LogicPacket.MAX_BODY_LENGTH)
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
        int size = LogicPacket.WriteRequest(mSendBuff, sessionId, tagId, buff.AsSpan(0, length), ++mAtomIndex,
            GlobalContext.loginManager.cryptKey);
        GlobalContext.networkManager.Send(mSendBuff, size);
    }

    private static bool IsTag(int tag) => tag is >= 0 and <= ushort.MaxValue;
}
