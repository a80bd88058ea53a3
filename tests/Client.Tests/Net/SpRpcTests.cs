/*
 * Checks remote calls from writing a request to reading its reply. Request encodes and packs the
 * arguments into a stream and remembers the session, and Dispatch later uses that session to find
 * out which protocol a reply belongs to. With a header, the packet itself carries the protocol and
 * the session, so a second SpRpc can play the server and read what mRpc has written. Decode reads
 * a single record without any session. The schema and the helpers that build and encode objects
 * come from the base class.
 */
namespace Kestrun.Tests.Net;

public class SpRpcTests : SprotoTest
{
    /// <summary>
    /// The record that precedes the body if withHeader is true. Create finds it by the name
    /// "package".
    /// </summary>
    private const string HEADER = ".package {\n type 0 : integer\n session 1 : integer\n}";

    // The tags of the protocols in the schema.
    private const int GREET = 7;
    private const int SAY = 9;

    private readonly SpRpc mRpc = SpRpc.Create(HEADER, "package")!;
    /// <summary>
    /// The test of a request that doesn't fit relies on this size.
    /// </summary>
    private readonly SpStream mPacket = new(4096);

    /// <summary>
    /// HEADER declares no protocols. Requests and replies need the attached types to find "greet"
    /// and the others.
    /// </summary>
    public SpRpcTests() => mRpc.Attach(Types);

    [Fact]
    public void A_reply_is_matched_with_its_request_only_once()
    {
        const int SESSION = 5;
        SpObject args = NewTable(("person", NewTable(("name", "Me"))));
        Assert.True(mRpc.Request("greet", args, SESSION, mPacket, withHeader: false));
        // Without a header, the packet doesn't say which protocol it belongs to, so the stream
        // carries the tag beside its bytes.
        Assert.Equal(GREET, mPacket.tag);
        SpStream reply = Pack("greet.response", NewTable(("text", "hello")));

        SpRpcResult result = mRpc.Dispatch(reply, SESSION, withHeader: false)!;
        // The first call has used up the session, so the same reply no longer belongs to a
        // request.
        SpRpcResult repeated = mRpc.Dispatch(reply, SESSION, withHeader: false)!;

        Assert.Equal(SESSION, result.Session);
        Assert.Equal("greet", result.Protocol!.Name);
        Assert.Equal(SpRpcOp.Response, result.Op);
        Assert.Equal("hello", result.Arg!["text"]!.AsString());
        Assert.Equal(SpRpcOp.Unknown, repeated.Op);
    }

    [Fact]
    public void An_empty_reply_is_a_record_without_members()
    {
        const int SESSION = 1;
        // A protocol without a request type accepts null as its arguments and writes no bytes,
        // which still counts as success.
        Assert.True(mRpc.Request("ping", args: null, SESSION, mPacket, withHeader: false));
        Assert.Equal(0, mPacket.Length);

        SpRpcResult result = mRpc.Dispatch(new SpStream(0), SESSION, withHeader: false)!;

        Assert.Empty(result.Arg!.AsTable()!);
    }

    /// <summary>A request is written to a stream of 4096 bytes first. It can grow to 65536 bytes.</summary>
    [Fact]
    public void A_request_can_be_longer_than_its_first_stream_up_to_a_limit()
    {
        var output = new SpStream(100_000);

        Assert.True(mRpc.Request("say", NewText(5000), session: 0, output, withHeader: false));
        output.Reset();
        // The output has room for 100000 bytes, so it is the limit of 65536 for the first stream
        // that makes this fail.
        Assert.False(mRpc.Request("say", NewText(70_000), session: 0, output, withHeader: false));

        static SpObject NewText(int length) => NewTable(("text", new string('x', length)));
    }

    /// <summary>
    /// "ping" can be requested with null. A table, even an empty one, needs a declared request
    /// type.
    /// </summary>
    [Fact]
    public void A_request_without_a_schema_fails()
    {
        Assert.False(mRpc.Request("unknown", args: null, session: 0, mPacket, withHeader: false));
        // The schema of "ping" declares no arguments.
        Assert.False(mRpc.Request("ping", NewTable(), session: 0, mPacket, withHeader: false));
    }

    [Fact]
    public void A_large_request_arrives_complete()
    {
        // Attach isn't called here. The server reads requests with the schema given to Create,
        // which must therefore contain the protocols as well as the header.
        SpRpc server = SpRpc.Create(HEADER + "\n" + SCHEMA, "package")!;
        // With 4 bytes each, these numbers are longer than the 4096 bytes of the stream to which a request is written first.
        int[] scores = [.. Enumerable.Range(0, 1100)];
        SpObject args = NewTable(("person", NewTable(("scores", NewArray([.. scores.Cast<object>()])))));
        var packet = new SpStream(10_000);

        Assert.True(mRpc.Request("greet", args, session: 3, packet, withHeader: true));
        // The header contains the session, so this argument has no effect.
        SpObject person = server.Dispatch(packet, session: 0, withHeader: true)!.Arg!["person"]!;

        Assert.Equal(scores, person["scores"]!.AsTable()!.Select(score => score.Value!.AsInt()));
    }

    [Fact]
    public void A_request_that_does_not_fit_into_the_packet_expects_no_reply()
    {
        const int SESSION = 4;
        SpObject args = NewTable(("person", NewTable(("name", new string('x', 5000)))));

        // The 5000 characters fit into the first stream, which can grow, but not into the 4096
        // bytes of mPacket.
        Assert.False(mRpc.Request("greet", args, SESSION, mPacket, withHeader: false));

        // If the session were still waiting, this empty reply would be read as a record without
        // members instead.
        Assert.Equal(SpRpcOp.Unknown, mRpc.Dispatch(new SpStream(0), SESSION, withHeader: false)!.Op);
    }

    [Fact]
    public void A_header_contains_the_protocol_and_the_session()
    {
        const int SESSION = 12;
        SpRpc server = SpRpc.Create(HEADER + "\n" + SCHEMA, "package")!;
        server.Attach(Types);
        Assert.True(mRpc.Request("greet", NewTable(("person", NewTable(("age", 5)))), SESSION, mPacket, withHeader: true));

        SpRpcResult request = server.Dispatch(mPacket, session: 0, withHeader: true)!;

        // Dispatch was given 0, so the 12 can only come from the header.
        Assert.Equal(SESSION, request.Session);
        Assert.Equal("greet", request.Protocol!.Name);
        Assert.Equal(SpRpcOp.Request, request.Op);
        Assert.Equal(5, request.Arg!["person"]!["age"]!.AsInt());
    }

    [Fact]
    public void A_record_can_be_read_by_its_tag()
    {
        // Decode takes the encoded bytes as they are, whereas Dispatch expects them to be packed.
        byte[] record = Convert.FromHexString(Encode("say.request", NewTable(("text", "news")))!);

        SpRpcResult result = mRpc.Decode(new SpStream(record, 0, record.Length, record.Length), SAY);

        Assert.Equal("news", result.Arg!["text"]!.AsString());
        Assert.Throws<FormatException>(() => mRpc.Decode(new SpStream(record, 0, 1, 1), tag: 99));
    }

    [Fact]
    public void A_record_can_be_read_from_base64()
    {
        byte[] record = Convert.FromHexString(Encode("say.request", NewTable(("text", "news")))!);

        SpObject? decoded = mRpc.Decode(Convert.ToBase64String(record), "say.request");

        Assert.Equal("news", decoded!["text"]!.AsString());
        // This text is shorter than any record.
        Assert.Null(mRpc.Decode("abc", "say.request"));
        // "abc" isn't valid base64 either, but its length is checked first, so it gives null and
        // no exception.
        Assert.Throws<FormatException>(() => mRpc.Decode("no base64!", "say.request"));
    }

    /// <summary>
    /// Builds a reply without a header in the form that Dispatch expects, encoded first and then
    /// packed.
    /// </summary>
    private SpStream Pack(string type, SpObject body)
    {
        // Encode returns null if the body doesn't match the type. The conversion then throws, so a
        // wrong body ends the test here.
        byte[] bytes = Convert.FromHexString(Encode(type, body)!);
        var packed = new SpStream(4096);
        Assert.True(SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed));
        return packed;
    }
}
