using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Lua;

namespace Kestrun;

/// <summary>
/// The module "sproto.core", with which scripts encode and decode messages. It uses the client's own codec. The
/// functions have the names and parameters that Lua libraries for this format expect, so they don't follow the naming
/// rules of this project.
/// </summary>
[Given]
public static class SprotoCore
{
    private const int INITIAL_BUFFER_SIZE = 4096;
    private const int MAX_SAVED_SCHEMAS = 16;

    private static readonly SpTypeManager?[] mSavedSchemas = new SpTypeManager?[MAX_SAVED_SCHEMAS];
    private static SpStream mStream = new(INITIAL_BUFFER_SIZE);

    /// <summary>The function that opens the module, for <see cref="LuaMachine.RegisterModule"/>.</summary>
    public static nint Opener { get; } = typeof(SprotoCore)
        .GetMethod(nameof(OpenLuaModule), BindingFlags.NonPublic | BindingFlags.Static)!
        .MethodHandle.GetFunctionPointer();

    /// <summary>Reads a compiled schema. Returns nil if the schema is invalid.</summary>
    public static SpTypeManager? newproto(byte[] schema) => SprotoSchema.Read(schema);

    /// <summary>Does nothing, because the garbage collector removes unused schemas.</summary>
    public static void deleteproto(SpTypeManager proto) { }

    /// <summary>Stores a schema, so that another Lua machine can load it.</summary>
    public static void saveproto(SpTypeManager proto, int index = 0) => mSavedSchemas[index] = proto;

    public static SpTypeManager? loadproto(int index = 0) => mSavedSchemas[index];

    public static SprotoType? querytype(SpTypeManager proto, string name) => SprotoType.Create(proto, proto.GetType(name));

    /// <summary>
    /// Finds a request by its name or its tag. Returns the tag for a name and the name for a tag, and in both cases the
    /// types of the request and the reply.
    /// </summary>
    public static object? protocol(SpTypeManager proto, object key, out SprotoType? request,
        out SprotoType? response)
    {
        string? name = key as string;
        SpProtocol? found = name is not null
            ? proto.GetProtocolByName(name)
            : proto.GetProtocolByTag(Convert.ToInt32(key, CultureInfo.InvariantCulture));
        request = SprotoType.Create(proto, found?.Request);
        response = SprotoType.Create(proto, found?.Response);
        if (found is null)
            return null;
        // Return what the script doesn't know yet: the tag for a name, or the name for a tag.
        return name is not null ? found.Tag : found.Name;
    }

    public static LuaBytes encode(SprotoType type, LuaTable message)
    {
        using (message)
        {
            SpObject tree = SprotoConverter.ToTree(type.Record, message);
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

    /// <param name="size">
    /// The number of bytes that were read. If the script decodes only the header of a message, the rest of the message
    /// begins after these bytes.
    /// </param>
    /// <param name="reused">A table that gets the fields, instead of a new one.</param>
    public static LuaTable decode(
        LuaMachine machine, SprotoType type, byte[] message, out int size, LuaTable? reused = null)
    {
        var input = new SpStream(message, 0, message.Length, message.Length);
        SpObject tree = type.Codec.Decode(type.Record, input)
            ?? throw new LuaArgumentException($"the message isn't a valid {type.Record.Name}", index: 2);
        size = input.Position;
        LuaTable table = reused ?? machine.CreateTable();
        SprotoConverter.WriteFields(table, machine, type.Record, tree);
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
    private static int OpenLuaModule(nint state) => LuaMachine.OpenModule(state, typeof(SprotoCore));

    /// <summary>Writes to the shared buffer, which is enlarged until everything fits.</summary>
    private static ReadOnlyMemory<byte> Write(Func<SpStream, bool> write)
    {
        while (true)
        {
            mStream.Reset();
            bool isWritten = write(mStream);
            if (isWritten)
                return mStream.Buffer.AsMemory(0, mStream.Position);
            if (!mStream.IsOverflow)
                throw new LuaArgumentException("the message doesn't fit its type, or is incomplete");
            // Try again with a larger buffer.
            mStream = new SpStream(Math.Max(2 * mStream.Capacity, mStream.Position));
        }
    }
}

/// <summary>A message type from a schema, as an object that scripts can use.</summary>
public sealed class SprotoType
{
    private SprotoType(SpType record, SpCodec codec)
    {
        Record = record;
        Codec = codec;
    }

    internal SpType Record { get; }
    internal SpCodec Codec { get; }

    internal static SprotoType? Create(SpTypeManager schema, SpType? record) =>
        record is null ? null : new SprotoType(record, schema.Codec);
}
