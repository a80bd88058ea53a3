using Engine;

namespace Kestrun;

/// <summary>
/// Encodes <see cref="SpObject"/> trees as messages and decodes them, by the types of a schema. A message begins with a
/// 16-bit word for each field. The word contains a small value itself, or announces a longer part behind the words.
/// Numbers are little-endian.
/// <list type="bullet">
/// <item>The first word contains the number of the words that follow it.</item>
/// <item>0: the value of the next field is the next part behind the words.</item>
/// <item>An odd number n: the next (n + 1) / 2 tags have no value.</item>
/// <item>Any other number n: the next field has the value n / 2 − 1.</item>
/// </list>
/// </summary>
public sealed partial class SpCodec(SpTypeManager typeManager)
{
    private const int WORD_SIZE = sizeof(short);
    private const int LENGTH_SIZE = sizeof(int);
    /// <summary>
    /// The maximum depth of nested records. Normal messages need far less, and the stack has space for far more.
    /// </summary>
    private const int MAX_DEPTH = 64;
    private const int WARN_DEEPER_THAN = 5;

    private readonly SpTypeManager mTypeManager = typeManager;
    /// <summary>
    /// The lists that <see cref="GetCacheTagList"/> returns. There is one for each level of nesting that has occurred.
    /// </summary>
    private readonly List<List<int>> mCacheTags = [];
    private int mLayer;

    /// <summary>Encodes a message at the stream's position.</summary>
    /// <returns>
    /// False if the object doesn't match the type, or if the stream is too small. If it is too small, its position
    /// shows the size that was needed.
    /// </returns>
    public bool Encode(SpType? type, SpObject? obj, SpStream? stream)
    {
        if (type is null || obj is null || stream is null)
            return false;
        mLayer = 0;
        Span<byte> buffer = stream.Buffer.AsSpan(0, stream.Capacity);
        var writer = new SpWriter(buffer, stream.Position);
        bool isEncoded = EncodeRecord(type, obj.Content, ref writer);
        if (isEncoded && writer.HasMissingData && writer.Position <= buffer.Length)
        {
            // The message itself fits into the buffer. It was only too long for a while, because each record leaves space
            // for the words of all fields that its type has. So write it again, and count the words first.
            writer = new SpWriter(buffer, stream.Position) { CountsWordsFirst = true };
            isEncoded = EncodeRecord(type, obj.Content, ref writer);
        }

        stream.PositionAdd(writer.Position - stream.Position);
        return isEncoded && !stream.IsOverflow;
    }

    /// <returns>Null if the type is unknown or the message is malformed.</returns>
    public SpObject? Decode(string typeName, SpStream? stream) => Decode(mTypeManager.GetType(typeName), stream);

    public SpObject? Decode(SpType? type, SpStream? stream)
    {
        if (type is null || stream is null || mTypeManager.IsBuildinType(type))
            return null;
        mLayer = 0;
        ReadOnlySpan<byte> data = stream.Unread;
        // An empty message is a record without fields.
        if (data.IsEmpty)
            return SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        SpObject? decoded = DecodeRecord(type, data, out int read);
        stream.MoveCursor(read);
        return decoded;
    }

    [Given] public bool IsTypeMatch(SpField? field, SpObject? value) =>
        field is not null && value is not null && MatchesKind(field, value.Content.Kind);

    /// <summary>
    /// Returns the reusable list for a level of nesting, counted from 1. If the level is new and unusually deep, the
    /// method also logs a warning. The decoder needs only this warning, and ignores the list.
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

    private static bool MatchesKind(SpField field, SpObject.ArgType kind)
    {
        if (!field.CheckAndUpdate())
            return false;
        if (field.IsTable && kind == SpObject.ArgType.Table)
            return true;
        // A single value also gets here if the field is an array. EncodeArray refuses it.
        return field.Kind switch
        {
            SpValueKind.Integer => kind is SpObject.ArgType.Int or SpObject.ArgType.Long,
            SpValueKind.Text => kind == SpObject.ArgType.String,
            SpValueKind.Boolean => kind == SpObject.ArgType.Boolean,
            _ => kind == SpObject.ArgType.Table,
        };
    }
}
