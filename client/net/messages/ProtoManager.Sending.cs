namespace Kestrun.Game;

/// <content>Sends requests.</content>
public partial class ProtoManager
{
    private readonly byte[] mSendBuff = new byte[LogicPacket.MAX_PACK_LENGTH];
    private readonly SpStream mSendStream = new(LogicPacket.MAX_PACK_LENGTH);
    /// <summary>The running number of the last request. The handshake uses one, too.</summary>
    private int mAtomIndex;
    private int mSessionId;

    /// <summary>Sends a request that is declared in the client's schemas.</summary>
    /// <param name="args">The content of the request. The caller still owns it afterwards.</param>
    /// <returns>The request's session number, or 0 if it can't be sent.</returns>
    public int SendProto(string proto, SpObject? args)
    {
        if (mRpc is null)
            return 0;
        mSendStream.ClearBuffer();
        mSessionId++;
        int session = mSessionId;
        bool isEncoded = mRpc.Request(proto, args, session, mSendStream, withHeader: false);
        if (!isEncoded)
        {
            LogHelper.Error($"request proto failure: {proto}");
            return 0;
        }

        int length = mSendStream.Length;
        if (length > LogicPacket.MAX_BODY_LENGTH)
            LogHelper.Error($"data length too large:{session},{length}");
        else if (!IsValidTag(mSendStream.tag))
            LogHelper.Error($"tag id is overflow:{mSendStream.tag}");
        else
        {
            SendProtoData(session, mSendStream.tag, mSendStream.Buffer, length);
            return session;
        }

        // The request wasn't sent, so there will be no reply.
        mRpc.RemoveRequest(session);
        return 0;
    }

    /// <summary>
    /// Sends a request that the scripts have encoded and packed themselves. The reply also goes to the scripts.
    /// </summary>
    /// <returns>The request's session number, or 0 if it can't be sent.</returns>
    public int SendProto(int tag, byte[] buff)
    {
        if (buff.Length > LogicPacket.MAX_BODY_LENGTH)
        {
            LogHelper.Error($"data length too large:{buff.Length}");
            return 0;
        }

        if (!IsValidTag(tag))
        {
            LogHelper.Error($"tag id is overflow:{tag}");
            return 0;
        }

        mSessionId++;
        int session = mSessionId;
        SendProtoData(session, tag, buff, buff.Length);
        mSessionLuaList.Add(session);
        return session;
    }

    public void SendProtoData(int sessionId, int tagId, byte[] buff, int length)
    {
        ReadOnlySpan<byte> body = buff.AsSpan(0, length);
        mAtomIndex++;
        int size = LogicPacket.WriteRequest(
            mSendBuff, sessionId, tagId, body, mAtomIndex, GlobalContext.loginManager.cryptKey);
        GlobalContext.networkManager.Send(mSendBuff, size);
    }

    private static bool IsValidTag(int tag) => tag is >= 0 and <= ushort.MaxValue;
}
