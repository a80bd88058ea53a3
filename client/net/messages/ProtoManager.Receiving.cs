using System.Globalization;
using Engine;

namespace Kestrun.Game;

/// <content>
/// What the server says. Events of the world come by long poll: one request is always out, and its reply brings all
/// that has happened. While a scene loads they wait; so do the scripts' replies, and both keep their order.
/// </content>
public partial class ProtoManager
{
    private const int SHORTEST_FRAME = 7;
    private const int RECEIVE_SIZE = 65536;
    private const string REQUEST_EVENT = "requestEvent";
    /// <summary>Replies in a row that nobody waits for. A server that is in its senses sends one at a time at most.</summary>
    private const int MOST_UNASKED = 100;
    /// <summary>Events that the scene may have to read before the server is asked for more; a few frames' work.</summary>
    private const int MOST_UNREAD = 2000;

    private readonly SpStream mRecvPackStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvUnpackStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvDispatchStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvDecodeStream = new(RECEIVE_SIZE);
    private readonly List<int> mSessionList = [];
    private readonly List<int> mSessionLuaList = [];
    private readonly Queue<CacheResult> mCacheResults = new();
    private int mUnasked;
    private bool mSpecialWaiting;
    private bool mSpecialPaused;
    /// <summary>The next request waits until the scene has kept up.</summary>
    private bool mIsBehind;

    private enum CacheResultType { SpecialResult = 0, LuaResult = 1 }

    private readonly record struct CacheResult(CacheResultType Type, SpRpcResult? Result, int SessionId, string Data);

    /// <summary>Holds back events and the scripts' replies.</summary>
    public bool specialPaused
    {
        get => mSpecialPaused;
        set
        {
            if (mSpecialPaused == value)
                return;
            mSpecialPaused = value;
            StartSpecialProto();
        }
    }

    /// <summary>Takes every frame of the logic server once it has accepted the client.</summary>
    public void RecvProto(byte[] buff)
    {
        HearServer();
        if (buff.Length < SHORTEST_FRAME)
        {
            LogHelper.Error("recv pack data error: " +
                string.Concat(buff.Select(b => b.ToString("x2", CultureInfo.InvariantCulture) + " ")));
            // Where one frame is wrong, nobody knows where the next one begins.
            GlobalContext.networkManager.GiveUp();
            return;
        }

        if (++mUnasked > MOST_UNASKED)
        {
            LogHelper.Error($"the server has sent {mUnasked} replies in a row that nobody waits for");
            GlobalContext.networkManager.GiveUp();
            return;
        }

        try
        {
            (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(buff);
            if (mSessionList.Remove(session))
            {
                mUnasked = 0;
                RecvEvents(body);
            }
            else if (mSessionLuaList.Remove(session))
            {
                mUnasked = 0;
                string data = Convert.ToBase64String(body);
                mCacheResults.Enqueue(new CacheResult(CacheResultType.LuaResult, null, session, data));
                DispatchMsg();
            }
            else
                RecvReply(body, session);
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
            LogHelper.Error($"uppack response error: {e.Message}");
        }
    }

    /// <summary>Asks for further events, unless that has been done or they are held back.</summary>
    public void StartSpecialProto()
    {
        if (mSpecialPaused || mSpecialWaiting)
            return;
        mIsBehind = GlobalContext.sceneManager.OrNull() is { } scene && scene.GetUnreadCount() > MOST_UNREAD;
        if (mIsBehind)
            return;
        int session = SendProto(REQUEST_EVENT, null);
        if (session == 0)
        {
            LogHelper.Error("send requestEvent failure. ");
            return;
        }

        // Its reply is a batch, not a message, and so never reaches the codec that would forget the session.
        mRpc!.Forget(session);
        mSessionList.Add(session);
        mSpecialWaiting = true;
    }

    /// <summary>Hands on what waits, unless it is held back.</summary>
    public void DispatchMsg()
    {
        if (mSpecialPaused)
            return;
        // Each is taken out first: a callback that fails doesn't see it again.
        while (mCacheResults.TryDequeue(out CacheResult cached))
        {
            if (cached.Type == CacheResultType.LuaResult)
                GlobalContext.luaManager.DoProto(cached.SessionId, cached.Data);
            else
                DispatchAndReturn(cached.Result!);
        }
    }

    /// <summary>The events of one protocol that are held back, to be looked at only.</summary>
    public IEnumerable<SpObject> GetHeldBack(string protocol) =>
        mCacheResults.Where(cached => cached.Result?.Protocol?.Name == protocol).Select(cached => cached.Result!.Arg).OfType<SpObject>();

    public void Dispatch(SpRpcResult result)
    {
        if (result.Op != SpRpcOp.Unknown && result.Arg is not null)
            DoCallbackByName(result.Protocol!.Name, result.Arg);
    }

    public void DoCallbackByName(string name, SpObject data)
    {
        if (!mCallbacksByName.TryGetValue(name, out CallbackFunc? callback))
            return;
        if (FetchParser(name) is not { protoObj: { } proto } parser)
        {
            LogHelper.Error($"proto not found parser: {name}");
            return;
        }

        try
        {
            parser.Parse(data);
            // The callback may bring further replies, which use the same record.
            int code = proto.retCode;
            callback(proto);
            if (code != 0)
                GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, code);
        }
        finally
        {
            parser.Clean();
        }
    }

    private void RecvEvents(ArraySegment<byte> body)
    {
        mSpecialWaiting = false;
        // The next request is on its way while this batch is being handled.
        StartSpecialProto();
        Fill(mRecvPackStream, body);
        mRecvUnpackStream.ClearBuffer();
        if (!SpPacker.Unpack(mRecvPackStream, mRecvUnpackStream))
        {
            LogHelper.Error($"parse special data failure, from {body.Count} to " +
                $"{mRecvUnpackStream.Position}-{mRecvUnpackStream.Length}");
            return;
        }

        ParseSpecialProto(mRecvUnpackStream);
        DispatchMsg();
    }

    /// <summary>Queues the records of a batch: their number, then for each tag, length and message.</summary>
    public void ParseSpecialProto(SpStream stream)
    {
        ReadOnlySpan<byte> batch = stream.Buffer.AsSpan(stream.Offset, stream.Length);
        int count = batch.IsEmpty ? 0 : batch[0];
        int offset = 1;
        for (int i = 0; i < count; i++)
        {
            (int tag, int length) = LogicPacket.ReadRecordHead(batch[offset..]);
            offset += LogicPacket.RECORD_HEAD_LENGTH;
            if (tag == 0)
            {
                LogHelper.Error("parse single pack error.");
                continue;
            }

            if (length > batch.Length - offset)
                throw new InvalidDataException($"record {i} of {count} is longer than the rest of its batch");
            mRecvDecodeStream.FillBuffer(stream.Buffer, stream.Offset + offset, 0, length, length);
            SpRpcResult result = mRpc!.Decode(mRecvDecodeStream, tag);
            mCacheResults.Enqueue(new CacheResult(CacheResultType.SpecialResult, result, 0, ""));
            offset += length;
        }
    }

    private void RecvReply(ArraySegment<byte> body, int session)
    {
        Fill(mRecvDispatchStream, body);
        if (mRpc!.Dispatch(mRecvDispatchStream, session, withHeader: false) is not { } result)
        {
            LogHelper.Error("sproto parse error: ");
            return;
        }

        if (result.Op != SpRpcOp.Unknown)
            mUnasked = 0;
        DispatchAndReturn(result);
    }

    private static void Fill(SpStream stream, ArraySegment<byte> body) =>
        stream.FillBuffer(body.Array!, body.Offset, 0, body.Count, body.Count);

    private void DispatchAndReturn(SpRpcResult result)
    {
        try
        {
            Dispatch(result);
        }
        finally
        {
            result.Arg?.DestroyObj();
        }
    }
}
