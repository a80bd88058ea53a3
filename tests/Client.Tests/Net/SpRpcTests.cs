namespace Kestrun.Tests.Net;

public class SpRpcTests : SprotoTest
{
    private const string HEADER = ".package {\n type 0 : integer\n session 1 : integer\n}";

    private readonly SpRpc mRpc = SpRpc.Create(HEADER, "package")!;
    private readonly SpStream mPacket = new(4096);

    public SpRpcTests() => mRpc.Attach(Types);

    [Fact]
    public void A_reply_is_known_by_its_session_and_only_once()
    {
        Assert.True(mRpc.Request("greet", Table(("who", Table(("name", "Me")))), 5, mPacket, withHeader: false));
        Assert.Equal(7, mPacket.tag);

        SpStream reply = Pack("greet.response", Table(("text", "hello")));
        SpRpcResult result = mRpc.Dispatch(reply, 5, withHeader: false)!;
        Assert.Equal((5, "greet", SpRpcOp.Response), (result.Session, result.Protocol!.Name, result.Op));
        Assert.Equal("hello", result.Arg!["text"]!.AsString());
        Assert.Equal(SpRpcOp.Unknown, mRpc.Dispatch(reply, 5, withHeader: false)!.Op);
    }

    [Fact]
    public void An_empty_reply_is_a_record_without_members()
    {
        Assert.True(mRpc.Request("ping", null, 1, mPacket, withHeader: false));
        Assert.Equal(0, mPacket.Length);
        Assert.Empty(mRpc.Dispatch(new SpStream(0), 1, withHeader: false)!.Arg!.AsTable()!);
    }

    [Fact]
    public void A_request_grows_its_stream_up_to_a_limit()
    {
        var large = new SpStream(100_000);
        Assert.True(mRpc.Request("tell", Table(("text", new string('x', 5000))), 0, large, withHeader: false));
        large.Reset();
        Assert.False(mRpc.Request("tell", Table(("text", new string('x', 70_000))), 0, large, withHeader: false));
        Assert.False(mRpc.Request("nobody", null, 0, large, withHeader: false));
        Assert.False(mRpc.Request("ping", Table(), 0, large, withHeader: false));
    }

    [Fact]
    public void A_large_request_arrives_with_all_that_it_holds()
    {
        SpRpc server = SpRpc.Create(HEADER + "\n" + SCHEMA, "package")!;
        SpObject scores = Array([.. Enumerable.Range(0, 1100).Cast<object>()]);
        var large = new SpStream(10_000);
        Assert.True(mRpc.Request("greet", Table(("who", Table(("scores", scores)))), 3, large, withHeader: true));
        SpObject who = server.Dispatch(large, 0, withHeader: true)!.Arg!["who"]!;
        Assert.Equal(Enumerable.Range(0, 1100), who["scores"]!.AsTable()!.Select(score => score.Value!.AsInt()));

        // Where it can't be sent, nobody says that it was.
        Assert.False(mRpc.Request("greet", Table(("who", Table(("name", new string('x', 5000))))), 4, mPacket, withHeader: false));
        Assert.Equal(SpRpcOp.Unknown, mRpc.Dispatch(new SpStream(0), 4, withHeader: false)!.Op);
    }

    [Fact]
    public void With_headers_two_peers_talk_by_themselves()
    {
        SpRpc server = SpRpc.Create(HEADER + "\n" + SCHEMA, "package")!;
        server.Attach(Types);
        Assert.True(mRpc.Request("greet", Table(("who", Table(("age", 5)))), 12, mPacket, withHeader: true));
        SpRpcResult asked = server.Dispatch(mPacket, 0, withHeader: true)!;
        Assert.Equal((12, "greet", SpRpcOp.Request), (asked.Session, asked.Protocol!.Name, asked.Op));
        Assert.Equal(5, asked.Arg!["who"]!["age"]!.AsInt());
    }

    [Fact]
    public void Records_are_read_by_tag_or_from_base64()
    {
        byte[] record = Convert.FromHexString(Encode("tell.request", Table(("text", "news")))!);
        Assert.Equal("news",
            mRpc.Decode(new SpStream(record, 0, record.Length, record.Length), 9).Arg!["text"]!.AsString());
        Assert.Equal("news", mRpc.Decode(Convert.ToBase64String(record), "tell.request")!["text"]!.AsString());
        Assert.Null(mRpc.Decode("abc", "tell.request"));
        Assert.Throws<FormatException>(() => mRpc.Decode("no base64!", "tell.request"));
        Assert.Throws<FormatException>(() => mRpc.Decode(new SpStream(record, 0, 1, 1), 99));
    }

    private SpStream Pack(string type, SpObject body)
    {
        byte[] bytes = Convert.FromHexString(Encode(type, body)!);
        var packed = new SpStream(4096);
        Assert.True(SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed));
        return packed;
    }
}
