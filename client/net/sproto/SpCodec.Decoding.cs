using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine;
using static Kestrun.SpObject;

namespace Kestrun;

/// <content>
/// Decodes messages. They come from outside, so each length is checked against the data that is really there.
/// <see cref="SpCodec"/> explains the words.
/// </content>
public partial class SpCodec
{
    private readonly SpTextCache mTextCache = new();

    /// <summary>Decodes a record.</summary>
    /// <param name="read">The number of bytes that were read.</param>
    /// <returns>Null if the record is malformed.</returns>
    private SpObject? DecodeRecord(SpType type, ReadOnlySpan<byte> data, out int read)
    {
        read = 0;
        if (mLayer == MAX_DEPTH || data.Length < WORD_SIZE)
            return null;
        int end = WORD_SIZE + BinaryPrimitives.ReadInt16LittleEndian(data) * WORD_SIZE;
        if (end < WORD_SIZE || end > data.Length)
            return null;
        ReadOnlySpan<ushort> words = MemoryMarshal.Cast<byte, ushort>(data[WORD_SIZE..end]);
        read = end;

        mLayer++;
        // The lists aren't needed here. This call only logs a warning if the record is nested more deeply than usual.
        if (mLayer > mCacheTags.Count)
            GetCacheTagList(mLayer, type.Name);
        SpObject record = SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        SpTable members = record.Content.Table;
        members.Reserve(type.OrderedFields.Length);
        bool isDecoded = DecodeWords(type, words, members) && DecodeParts(type, words, data, members, ref read);
        mLayer--;

        if (isDecoded)
            return record;
        record.DestroyObj();
        return null;
    }

    /// <summary>Decodes the values that the words themselves contain.</summary>
    private static bool DecodeWords(SpType type, ReadOnlySpan<ushort> words, SpTable members)
    {
        int tag = 0;
        foreach (ushort word in words)
        {
            // DecodeParts decodes the value of this field.
            if (word == 0)
            {
                tag++;
                continue;
            }

            if (SkipsTags(word))
            {
                tag += GetSkippedTagCount(word);
                continue;
            }

            // The word of a value is (value + 1) * 2.
            int value = word / 2 - 1;
            SpField? field = type.GetFieldByTag(tag);
            if (!DecodeInline(field, value, members))
                return false;
            tag++;
        }

        return true;
    }

    private static bool SkipsTags(ushort word) => (word & 1) != 0;

    /// <summary>Returns the number of tags that have no value.</summary>
    private static int GetSkippedTagCount(ushort word) => (word + 1) / 2;

    private static bool DecodeInline(SpField? field, int value, SpTable members)
    {
        if (field is null || field.IsTable)
            return false;
        bool isTypeKnown = field.CheckAndUpdate();
        if (!isTypeKnown)
            return false;
        switch (field.Kind)
        {
            case SpValueKind.Integer:
                members.AddNamed(field.Name).InitValue(ArgType.Int, value);
                return true;
            case SpValueKind.Boolean:
                members.AddNamed(field.Name).InitValue(ArgType.Boolean, value != 0 ? 1 : 0);
                return true;
            default:
                return false;
        }
    }

    /// <summary>Decodes the parts behind the words.</summary>
    /// <param name="read">The position of the first part; after a success, the position behind the last part.</param>
    private bool DecodeParts(
        SpType type, ReadOnlySpan<ushort> words, ReadOnlySpan<byte> data, SpTable members, ref int read)
    {
        int position = read;
        int tag = 0;
        foreach (ushort word in words)
        {
            // Only a field whose word is 0 has a part.
            if (word != 0)
            {
                tag += SkipsTags(word) ? GetSkippedTagCount(word) : 1;
                continue;
            }

            SpField? field = type.GetFieldByTag(tag);
            tag++;
            if (field is null)
                return false;

            if (field.IsInteger && position + LONG_PART_SIZE <= data.Length &&
                BinaryPrimitives.ReadInt32LittleEndian(data[position..]) == sizeof(long))
            {
                // Most parts are 64-bit numbers, so read them directly.
                long number = BinaryPrimitives.ReadInt64LittleEndian(data[(position + LENGTH_SIZE)..]);
                members.AddNamed(field.Name).InitValue(ArgType.Long, number);
                position += LONG_PART_SIZE;
                continue;
            }

            if (!TryReadPart(data, ref position, out ReadOnlySpan<byte> part))
                return false;
            // A field whose type isn't declared is skipped.
            if (field.CheckAndUpdate() && !DecodePart(field, part, members))
                return false;
        }

        read = position;
        return true;
    }

    /// <summary>Reads a part, which begins with its length, and moves the position behind it.</summary>
    private static bool TryReadPart(ReadOnlySpan<byte> data, ref int position, out ReadOnlySpan<byte> part)
    {
        part = default;
        int start = position + LENGTH_SIZE;
        if (start > data.Length)
            return false;
        int length = BinaryPrimitives.ReadInt32LittleEndian(data[position..]);
        // As an unsigned number, a negative length is larger than any valid one.
        if ((uint)length > (uint)(data.Length - start))
            return false;
        part = data.Slice(start, length);
        position = start + length;
        return true;
    }

    private bool DecodePart(SpField field, ReadOnlySpan<byte> part, SpTable members)
    {
        if (field.IsTable)
            return DecodeArray(field, part, members);
        switch (field.Kind)
        {
            case SpValueKind.Integer when part.Length == sizeof(long):
                members.AddNamed(field.Name).InitValue(ArgType.Long, BinaryPrimitives.ReadInt64LittleEndian(part));
                return true;
            case SpValueKind.Integer when part.Length == sizeof(int):
                members.AddNamed(field.Name).InitValue(ArgType.Int, BinaryPrimitives.ReadInt32LittleEndian(part));
                return true;
            case SpValueKind.Text:
                members.AddNamed(field.Name).InitValue(mTextCache.Get(part), out bool mustRelease);
                members.NeedsRelease |= mustRelease;
                return true;
            case SpValueKind.Record:
                // A malformed record becomes null. The rest of the message is still used.
                members.NeedsRelease = true;
                members.AddNamed(field.Name).InitValue(DecodeRecord(field.Type!, part, out _));
                return true;
            default:
                return false;
        }
    }

    private bool DecodeArray(SpField field, ReadOnlySpan<byte> part, SpTable members)
    {
        // An array of integers begins with the size of its elements, which is 0 for an empty array.
        if (part.IsEmpty || field.Kind == SpValueKind.Integer && part[0] == 0)
            return true;
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        members.NeedsRelease = true;
        members.AddNamed(field.Name).InitValue(array);
        SpTable elements = array.Content.Table;
        return field.Kind switch
        {
            SpValueKind.Integer => DecodeIntegers(part, elements),
            SpValueKind.Boolean => DecodeBooleans(part, elements),
            _ => DecodeElements(field, part, elements),
        };
    }

    private static bool DecodeIntegers(ReadOnlySpan<byte> part, SpTable elements)
    {
        int size = part[0];
        if (size is not (sizeof(int) or sizeof(long)))
            return false;
        for (int i = 1; i + size <= part.Length; i += size)
        {
            if (size == sizeof(long))
                elements.AddElement().InitValue(ArgType.Long, BinaryPrimitives.ReadInt64LittleEndian(part[i..]));
            else
                elements.AddElement().InitValue(ArgType.Int, BinaryPrimitives.ReadInt32LittleEndian(part[i..]));
        }

        return true;
    }

    private static bool DecodeBooleans(ReadOnlySpan<byte> part, SpTable elements)
    {
        foreach (byte element in part)
            elements.AddElement().InitValue(ArgType.Boolean, element != 0 ? 1 : 0);
        return true;
    }

    /// <summary>Decodes an array of texts or records.</summary>
    private bool DecodeElements(SpField field, ReadOnlySpan<byte> part, SpTable elements)
    {
        elements.NeedsRelease = true;
        int position = 0;
        while (position < part.Length)
        {
            if (!TryReadPart(part, ref position, out ReadOnlySpan<byte> element))
                return false;
            if (field.Kind == SpValueKind.Text)
                elements.AddElement().InitValue(mTextCache.Get(element), out _);
            else if (field.KeyName is null)
                elements.AddElement().InitValue(DecodeRecord(field.Type!, element, out _));
            else
            {
                // Records that are identified by one of their fields aren't supported, so they are skipped.
                Log.Warning("sproto error: " + field.KeyName);
            }
        }

        return true;
    }
}
