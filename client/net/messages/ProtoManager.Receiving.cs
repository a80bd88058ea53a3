using System.Globalization;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Handles the messages from the server. Events of the game world arrive by long polling: one request is always open,
/// and its reply contains all new events. While a scene loads, the client holds back events and the replies to scripts,
/// and keeps their order.
/// </content>
public partial class ProtoManager
{
    private const int MIN_FRAME_LENGTH = 7;
    private const int RECEIVE_SIZE = 65536;
    private const string REQUEST_EVENT = "requestEvent";
    /// <summary>
    /// The maximum number of replies in a row that belong to no open request. A normal server sends at most one.
    /// </summary>
    private const int MAX_UNEXPECTED_REPLIES = 100;
    /// <summary>
    /// The client requests no further events while more than this many events wait in the scene. The scene handles that
    /// number within a few frames.
    /// </summary>
    private const int MAX_UNREAD_EVENTS = 2000;

    private readonly SpStream mRecvPackStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvUnpackStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvDispatchStream = new(RECEIVE_SIZE);
    private readonly SpStream mRecvDecodeStream = new(RECEIVE_SIZE);
    /// <summary>The session numbers of the open requests for events.</summary>
    private readonly List<int> mSessionList = [];
    /// <summary>The session numbers of the scripts' open requests.</summary>
    private readonly List<int> mSessionLuaList = [];
    /// <summary>The events and the replies to scripts that aren't passed on yet.</summary>
    private readonly Queue<CacheResult> mCacheResults = new();
    private int mUnexpectedReplies;
    /// <summary>True while a request for events is open.</summary>
    private bool mSpecialWaiting;
    private bool mSpecialPaused;
    /// <summary>
    /// True while the client delays its next request for events, because too many events wait in the scene.
    /// </summary>
    private bool mIsSceneBehind;

    private enum CacheResultType { SpecialResult = 0, LuaResult = 1 }

    private readonly record struct CacheResult(CacheResultType Type, SpRpcResult? Result, int SessionId, string Data);

    /// <summary>
    /// True to hold back events and the replies to scripts. A change to false also requests the next events.
    /// </summary>
    public bool specialPaused
    {
        get => mSpecialPaused;
        set
        {
            if (mSpecialPaused == value)
                return;
            mSpecialPaused = value;
            if (!value)
                StartSpecialProto();
        }
    }

    /// <summary>Handles the frames of the logic server after it has accepted the client.</summary>
    public void RecvProto(byte[] buff)
    {
        OnMessageReceived();
        if (buff.Length < MIN_FRAME_LENGTH)
        {
            LogHelper.Error("recv pack data error: " +
                string.Concat(buff.Select(b => b.ToString("x2", CultureInfo.InvariantCulture) + " ")));
            // Close the connection, because after an invalid frame the start of the next one is unknown.
            GlobalContext.networkManager.DropConnection();
            return;
        }

        // Each reply counts as unexpected until its request is found below.
        mUnexpectedReplies++;
        if (mUnexpectedReplies > MAX_UNEXPECTED_REPLIES)
        {
            LogHelper.Error($"the server has sent {mUnexpectedReplies} replies in a row that the client hasn't requested");
            GlobalContext.networkManager.DropConnection();
            return;
        }

        try
        {
            (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(buff);
            bool isBatchOfEvents = mSessionList.Remove(session);
            bool isReplyToScripts = !isBatchOfEvents && mSessionLuaList.Remove(session);
            if (isBatchOfEvents)
            {
                mUnexpectedReplies = 0;
                RecvEvents(body);
            }
            else if (isReplyToScripts)
            {
                mUnexpectedReplies = 0;
                string data = Convert.ToBase64String(body);
                mCacheResults.Enqueue(new CacheResult(CacheResultType.LuaResult, Result: null, session, data));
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

    /// <summary>Requests the next events, unless a request is already open or events are held back.</summary>
    public void StartSpecialProto()
    {
        // "Special" in these names stands for the events of the game world.
        if (mSpecialPaused || mSpecialWaiting)
            return;
        SceneManager scene = GlobalContext.sceneManager;
        mIsSceneBehind = scene != null && scene.GetUnreadEventCount() > MAX_UNREAD_EVENTS;
        if (mIsSceneBehind)
            return;

        int session = SendProto(REQUEST_EVENT, args: null);
        if (session == 0)
        {
            LogHelper.Error("send requestEvent failure. ");
            return;
        }

        // SpRpc keeps each request until it decodes the reply. It never decodes this reply, which is a batch of events,
        // so the request must be removed here.
        mRpc!.RemoveRequest(session);
        mSessionList.Add(session);
        mSpecialWaiting = true;
    }

    /// <summary>Passes on the waiting events and replies, unless they are held back.</summary>
    public void DispatchMsg()
    {
        if (mSpecialPaused)
            return;
        // Remove each entry before its callback runs, so that a failing callback doesn't receive it again.
        while (mCacheResults.TryDequeue(out CacheResult cached))
        {
            if (cached.Type == CacheResultType.LuaResult)
                GlobalContext.luaManager.DoProto(cached.SessionId, cached.Data);
            else
                DispatchAndRelease(cached.Result!);
        }
    }

    /// <summary>Returns the events of a protocol that are held back, without removing them.</summary>
    public IEnumerable<SpObject> GetHeldBackEvents(string protocol)
    {
        foreach (CacheResult cached in mCacheResults)
        {
            SpRpcResult? result = cached.Result;
            if (result?.Protocol?.Name == protocol && result.Arg is not null)
                yield return result.Arg;
        }
    }

    public void Dispatch(SpRpcResult result)
    {
        if (result.Op != SpRpcOp.Unknown && result.Arg is not null)
            DoCallbackByName(result.Protocol!.Name, result.Arg);
    }

    public void DoCallbackByName(string name, SpObject data)
    {
        if (!mCallbacksByName.TryGetValue(name, out CallbackFunc? callback))
            return;
        KxProtoParser? parser = FetchParser(name);
        KxProto? proto = parser?.protoObj;
        if (parser is null || proto is null)
        {
            LogHelper.Error($"proto not found parser: {name}");
            return;
        }

        try
        {
            parser.Parse(data);
            // Read the result code first, because the callback may cause further replies, which overwrite this object.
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
        // "Special" in these names stands for the events of the game world.
        mSpecialWaiting = false;
        // Send the next request now, so that the server can answer it while the client handles this batch.
        StartSpecialProto();
        FillStream(mRecvPackStream, body);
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

    /// <summary>
    /// Reads a batch and queues its events. The batch contains their count, followed by the tag, length and message of
    /// each.
    /// </summary>
    public void ParseSpecialProto(SpStream stream)
    {
        ReadOnlySpan<byte> batch = stream.Buffer.AsSpan(stream.Offset, stream.Length);
        int count = batch.IsEmpty ? 0 : batch[0];
        int offset = 1;
        for (int i = 0; i < count; i++)
        {
            (int tag, int length) = LogicPacket.ReadEventRecordHead(batch[offset..]);
            offset += LogicPacket.EVENT_HEAD_LENGTH;
            if (tag == 0)
            {
                // Such a record has no message, so the next one follows its head.
                LogHelper.Error("parse single pack error.");
                continue;
            }

            if (length > batch.Length - offset)
                throw new InvalidDataException($"record {i} of {count} is longer than the rest of its batch");
            var message = new ArraySegment<byte>(stream.Buffer, stream.Offset + offset, length);
            FillStream(mRecvDecodeStream, message);
            SpRpcResult result = mRpc!.Decode(mRecvDecodeStream, tag);
            mCacheResults.Enqueue(new CacheResult(CacheResultType.SpecialResult, result, SessionId: 0, Data: ""));
            offset += length;
        }
    }

    private void RecvReply(ArraySegment<byte> body, int session)
    {
        FillStream(mRecvDispatchStream, body);
        SpRpcResult? result = mRpc!.Dispatch(mRecvDispatchStream, session, withHeader: false);
        if (result is null)
        {
            LogHelper.Error("sproto parse error: ");
            return;
        }

        if (result.Op != SpRpcOp.Unknown)
            mUnexpectedReplies = 0;
        DispatchAndRelease(result);
    }

    private static void FillStream(SpStream stream, ArraySegment<byte> body)
    {
        // The tail is the size of the content, which fills the whole stream here.
        stream.FillBuffer(body.Array!, body.Offset, offset: 0, length: body.Count, tail: body.Count);
    }

    private void DispatchAndRelease(SpRpcResult result)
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
