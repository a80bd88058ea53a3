namespace Kestrun;

public enum SpRpcOp { Request = 0, Response = 1, Unknown = 2 }

/// <summary>A received message, with its protocol and direction.</summary>
public sealed class SpRpcResult(int session, SpProtocol? protocol, SpRpcOp op, SpObject? arg)
{
    public SpRpcResult() : this(session: 0, protocol: null, SpRpcOp.Unknown, arg: null) { }

    public int Session { get; } = session;
    public SpProtocol? Protocol { get; } = protocol;
    public SpRpcOp Op { get; } = op;
    /// <summary>
    /// The decoded content, which the receiver must return to the pool. Null if there is none or it can't be decoded.
    /// </summary>
    public SpObject? Arg { get; } = arg;
}

/// <summary>
/// Packs requests and decodes their replies. For this purpose it stores the protocol of each request. Messages can have
/// a header, but the client doesn't use it, because its frames already contain the session number and the tag.
/// </summary>
public sealed class SpRpc
{
    private const int REQUEST_SIZE = 4096;
    private const int RECEIVE_SIZE = 65535;
    private const int MAX_REQUEST_SIZE = 65536;
    private const int MIN_TEXT_LENGTH = 4;
    private const string TYPE = "type";
    private const string SESSION = "session";

    /// <summary>The types of the other side's requests, and of the header.</summary>
    private readonly SpTypeManager mHostTypeManager;
    private readonly SpType mHeaderType;
    /// <summary>The types of this side's requests and of their replies.</summary>
    private SpTypeManager? mAttachTypeManager;
    /// <summary>The protocols of the requests that have no reply yet, by their session numbers.</summary>
    private readonly Dictionary<int, SpProtocol> mSessions = [];
    private SpStream mRequestStream = new(REQUEST_SIZE);
    private readonly SpStream mDispatchStream = new(RECEIVE_SIZE);
    private readonly SpStream mDecodeStream = new(RECEIVE_SIZE);

    private SpRpc(SpTypeManager host, SpType headerType)
    {
        mHostTypeManager = host;
        mHeaderType = headerType;
    }

    /// <summary>Returns null if the schema has no complete type for the header.</summary>
    public static SpRpc? Create(SpTypeManager? host, string headerName) =>
        host?.GetType(headerName) is { } headerType ? new SpRpc(host, headerType) : null;

    public static SpRpc? Create(string schemaText, string headerName) =>
        Create(SpTypeManager.Import(schemaText), headerName);

    public void Attach(string schemaText) => Attach(SpTypeManager.Import(schemaText));
    public void Attach(SpTypeManager manager) => mAttachTypeManager = manager;

    /// <summary>Writes a packed request.</summary>
    /// <param name="session">The session number, which the reply will have, too; 0 if there is no reply.</param>
    public bool Request(string protocolName, SpObject? args, int session, SpStream output, bool withHeader)
    {
        if (mAttachTypeManager?.GetProtocolByName(protocolName) is not { } protocol)
            return false;

        mRequestStream.ClearBuffer();
        bool isWritten = WriteRequest(protocol, args, session, withHeader);
        if (!isWritten && mRequestStream.IsOverflow && mRequestStream.Position < MAX_REQUEST_SIZE)
        {
            // The stream was too small. Its position shows the size that the request needs. The packer reads groups of
            // 8 bytes, so round the size up.
            int size = (mRequestStream.Position + 7) / 8 * 8;
            mRequestStream = new SpStream(size);
            isWritten = WriteRequest(protocol, args, session, withHeader);
        }

        if (!isWritten)
            return false;

        mRequestStream.tag = protocol.Tag;
        mRequestStream.Position = 0;
        output.tag = protocol.Tag;
        if (!SpPacker.Pack(mRequestStream, output))
            return false;
        if (session != 0)
            mSessions[session] = protocol;
        return true;
    }

    /// <summary>Removes a request whose reply is read elsewhere, or that was never sent.</summary>
    public void RemoveRequest(int session) => mSessions.Remove(session);

    /// <summary>Reads a packed message.</summary>
    /// <returns>Null if the message can't be unpacked.</returns>
    public SpRpcResult? Dispatch(SpStream packed, int session, bool withHeader)
    {
        mDispatchStream.ClearBuffer();
        if (!SpPacker.Unpack(packed, mDispatchStream))
            return null;
        mDispatchStream.Position = 0;
        if (!withHeader)
            return DecodeResponse(session);

        SpObject? header = mHostTypeManager.Codec.Decode(mHeaderType, mDispatchStream);
        if (header is null)
            return null;
        int? tag = header[TYPE]?.AsInt();
        session = header[SESSION]?.AsInt() ?? 0;
        header.DestroyObj();
        return tag is null ? DecodeResponse(session) : DecodeRequest(tag.Value, session);
    }

    /// <summary>Reads an unpacked message of the protocol with this tag.</summary>
    public SpRpcResult Decode(SpStream unpacked, int tag)
    {
        SpTypeManager? manager = mHostTypeManager;
        SpProtocol? protocol = manager.GetProtocolByTag(tag);
        if (protocol is null)
        {
            manager = mAttachTypeManager;
            protocol = manager?.GetProtocolByTag(tag);
        }

        if (manager is null || protocol is null)
            throw new FormatException($"no schema contains a protocol with the tag {tag}");
        SpObject? content = manager.Codec.Decode(protocol.Request, unpacked);
        return new SpRpcResult(session: 0, protocol, SpRpcOp.Request, content);
    }

    /// <summary>Reads an unpacked record from base64 text.</summary>
    public SpObject? Decode(string? base64Text, string typeName)
    {
        if (base64Text is null || base64Text.AsSpan().Trim().Length < MIN_TEXT_LENGTH)
            return null;
        if (!Convert.TryFromBase64String(base64Text, mDecodeStream.Buffer, out int size))
            throw new FormatException($"a record of type {typeName} is no base64 text, or too long");
        mDecodeStream.Init(offset: 0, length: size, tail: size);
        return mAttachTypeManager?.Codec.Decode(typeName, mDecodeStream);
    }

    private bool WriteRequest(SpProtocol protocol, SpObject? args, int session, bool withHeader)
    {
        if (withHeader)
        {
            SpObject header = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
            header.Insert(TYPE, protocol.Tag);
            if (session != 0)
                header.Insert(SESSION, session);
            bool isWritten = mHostTypeManager.Codec.Encode(mHeaderType, header, mRequestStream);
            header.DestroyObj();
            if (!isWritten)
                return false;
        }

        return args is null || mAttachTypeManager!.Codec.Encode(protocol.Request, args, mRequestStream);
    }

    private SpRpcResult DecodeResponse(int session)
    {
        if (!mSessions.Remove(session, out SpProtocol? protocol))
            return new SpRpcResult();
        SpObject? body = protocol.Response is null
            ? null
            : mAttachTypeManager!.Codec.Decode(protocol.Response, mDispatchStream);
        return new SpRpcResult(session, protocol, SpRpcOp.Response, body);
    }

    private SpRpcResult DecodeRequest(int tag, int session)
    {
        SpProtocol? protocol = mHostTypeManager.GetProtocolByTag(tag);
        if (protocol is null)
            return new SpRpcResult(session, protocol: null, SpRpcOp.Unknown, arg: null);
        if (session != 0)
            mSessions[session] = protocol;
        SpObject? body = mHostTypeManager.Codec.Decode(protocol.Request, mDispatchStream);
        return new SpRpcResult(session, protocol, SpRpcOp.Request, body);
    }
}
