using Engine;

namespace Kestrun;

/// <summary>
/// Turns value trees into messages and back, by the types of one schema. A message begins with a word for each field,
/// which holds a small value itself or announces a part behind the words; numbers are little-endian.
/// </summary>
public sealed partial class SpCodec(SpTypeManager typeManager)
{
    private const int WORD = sizeof(short);
    private const int LENGTH = sizeof(int);
    /// <summary>Deeper than any sane message, yet far from the end of the stack.</summary>
    private const int DEEPEST = 64;
    private const int WARN_DEEPER_THAN = 5;

    private readonly SpTypeManager mTypeManager = typeManager;
    /// <summary>One for each level of nesting that there has been.</summary>
    private readonly List<List<int>> mCacheTags = [];
    private int mLayer;

    /// <returns>False also when the stream was too small; its position then tells what was needed.</returns>
    public bool Encode(SpType? type, SpObject? obj, SpStream? stream)
    {
        if (type is null || obj is null || stream is null)
            return false;
        mLayer = 0;
        Span<byte> buffer = stream.Buffer.AsSpan(0, stream.Capacity);
        var writer = new SpWriter(buffer, stream.Position);
        bool isEncoded = EncodeRecord(type, obj.Content, ref writer);
        if (isEncoded && writer.HasGap && writer.Position <= buffer.Length)
        {
            writer = new SpWriter(buffer, stream.Position) { IsNarrow = true };
            isEncoded = EncodeRecord(type, obj.Content, ref writer);
        }

        stream.PositionAdd(writer.Position - stream.Position);
        return isEncoded && !stream.IsOverflow;
    }

    /// <returns>None for an unknown type and for a malformed message.</returns>
    public SpObject? Decode(string typeName, SpStream? stream) => Decode(mTypeManager.GetType(typeName), stream);

    public SpObject? Decode(SpType? type, SpStream? stream)
    {
        if (type is null || stream is null || mTypeManager.IsBuildinType(type))
            return null;
        mLayer = 0;
        ReadOnlySpan<byte> data = stream.Unread;
        // Nothing at all is a message without fields.
        if (data.IsEmpty)
            return SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        SpObject? decoded = DecodeRecord(type, data, out int read);
        stream.MoveCursor(read);
        return decoded;
    }

    [Given] public bool IsTypeMatch(SpField? field, SpObject? value) =>
        field is not null && value is not null && Matches(field, value.Content.Kind);

    /// <summary>
    /// The reusable list of a level of nesting, counted from 1. Reading takes it only when a level is new, for then the log hears of those
    /// that lie too deep.
    /// </summary>
    public List<int> GetCacheTagList(int level, string typeName)
    {
        while (mCacheTags.Count < level)
        {
            if (mCacheTags.Count >= WARN_DEEPER_THAN)
                Log.Warning("sproto nest too long:" + typeName);
            mCacheTags.Add([]);
        }

        return mCacheTags[level - 1];
    }

    private static bool Matches(SpField field, SpObject.ArgType kind)
    {
        if (!field.CheckAndUpdate())
            return false;
        if (field.IsTable && kind == SpObject.ArgType.Table)
            return true;
        return field.Kind switch
        {
            SpValueKind.Integer => kind is SpObject.ArgType.Int or SpObject.ArgType.Long,
            SpValueKind.Text => kind == SpObject.ArgType.String,
            SpValueKind.Boolean => kind == SpObject.ArgType.Boolean,
            _ => kind == SpObject.ArgType.Table,
        };
    }
}
