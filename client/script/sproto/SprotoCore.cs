using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Lua;

namespace Kestrun;

/// <summary>
/// The module "sproto.core": the message codec for scripts, on the one that the client itself uses. The operations have
/// the names and forms that Lua libraries for this format expect, so none of them follows our own naming.
/// </summary>
[Given]
public static class SprotoCore
{
    private const int FIRST_SIZE = 4096;
    private const int MOST_ARRAYS = 16;

    private static readonly SpTypeManager?[] mSaved = new SpTypeManager?[MOST_ARRAYS];
    private static SpStream mStream = new(FIRST_SIZE);

    /// <summary>For <see cref="LuaMachine.Preload"/>.</summary>
    public static nint Opener { get; } =
        typeof(SprotoCore).GetMethod(nameof(Open), BindingFlags.NonPublic | BindingFlags.Static)!.MethodHandle.GetFunctionPointer();

    /// <summary>Reads a compiled schema; nil when it is malformed.</summary>
    public static SpTypeManager? newproto(byte[] schema) => SprotoSchema.Read(schema);

    /// <summary>Schemas go when nobody has them any more.</summary>
    public static void deleteproto(SpTypeManager proto) { }

    /// <summary>Keeps a schema for another machine.</summary>
    public static void saveproto(SpTypeManager proto, int index = 0) => mSaved[index] = proto;

    public static SpTypeManager? loadproto(int index = 0) => mSaved[index];

    public static SprotoType? querytype(SpTypeManager proto, string name) => SprotoType.Of(proto, proto.GetType(name));

    /// <summary>By name: its tag, and the types of request and reply. By tag: its name, and the same.</summary>
    public static object? protocol(SpTypeManager proto, object key, out SprotoType? request,
        out SprotoType? response)
    {
        SpProtocol? found = key is string name
            ? proto.GetProtocolByName(name)
            : proto.GetProtocolByTag(Convert.ToInt32(key, CultureInfo.InvariantCulture));
        request = SprotoType.Of(proto, found?.Request);
        response = SprotoType.Of(proto, found?.Response);
        return found is null ? null : key is string ? found.Tag : found.Name;
    }

    public static LuaBytes encode(SprotoType type, LuaTable message)
    {
        using (message)
        {
            SpObject tree = SprotoValues.ToTree(type.Record, message);
            try
            {
                return new LuaBytes(Write(stream => type.Codec.Encode(type.Record, tree, stream)));
            }
            finally
            {
                tree.DestroyObj();
            }
        }
    }

    /// <param name="size">How many bytes it took: behind a header lies what it speaks of.</param>
    /// <param name="reused">Gets the fields, in place of a new table.</param>
    public static LuaTable decode(
        LuaMachine machine, SprotoType type, byte[] message, out int size, LuaTable? reused = null)
    {
        var input = new SpStream(message, 0, message.Length, message.Length);
        SpObject tree = type.Codec.Decode(type.Record, input)
            ?? throw new LuaArgumentException($"the message is no {type.Record.Name}", 2);
        size = input.Position;
        LuaTable table = reused ?? machine.CreateTable();
        SprotoValues.Fill(table, machine, type.Record, tree);
        tree.DestroyObj();
        return table;
    }

    public static LuaBytes pack(byte[] message)
    {
        var input = new SpStream(message, 0, message.Length, message.Length);
        return new LuaBytes(Write(stream => SpPacker.Pack(input, stream)));
    }

    public static LuaBytes unpack(byte[] packed)
    {
        var input = new SpStream(packed, 0, packed.Length, packed.Length);
        return new LuaBytes(Write(stream => SpPacker.Unpack(input, stream)));
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Open(nint state) => LuaMachine.OpenModule(state, typeof(SprotoCore));

    /// <summary>Writes into the common buffer, which grows until all fits.</summary>
    private static ReadOnlyMemory<byte> Write(Func<SpStream, bool> write)
    {
        while (true)
        {
            mStream.Reset();
            if (write(mStream))
                return mStream.Buffer.AsMemory(0, mStream.Position);
            if (!mStream.IsOverflow)
                throw new LuaArgumentException("the message doesn't fit its type, or breaks off");
            mStream = new SpStream(Math.Max(2 * mStream.Capacity, mStream.Position));
        }
    }
}

/// <summary>A type of a schema, as scripts hold it.</summary>
public sealed class SprotoType
{
    private SprotoType(SpType record, SpCodec codec)
    {
        Record = record;
        Codec = codec;
    }

    internal SpType Record { get; }
    internal SpCodec Codec { get; }

    internal static SprotoType? Of(SpTypeManager schema, SpType? record) =>
        record is null ? null : new SprotoType(record, schema.Codec);
}
