using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine;
using static Kestrun.SpObject;

namespace Kestrun;

/// <content>
/// Reading. Messages come from outside: a length counts only if so much is there, and a part ends where it says.
/// </content>
public partial class SpCodec
{
    private readonly SpTexts mTexts = new();

    /// <returns>None when the record is malformed.</returns>
    private SpObject? DecodeRecord(SpType type, ReadOnlySpan<byte> data, out int read)
    {
        read = 0;
        if (mLayer == DEEPEST || data.Length < WORD)
            return null;
        int end = WORD + BinaryPrimitives.ReadInt16LittleEndian(data) * WORD;
        if (end < WORD || end > data.Length)
            return null;
        ReadOnlySpan<ushort> words = MemoryMarshal.Cast<byte, ushort>(data[WORD..end]);
        read = end;
        if (++mLayer > mCacheTags.Count)
            GetCacheTagList(mLayer, type.Name);
        SpObject record = SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        SpTable members = record.Content.Table;
        members.Reserve(type.InOrder.Length);
        bool isDecoded = DecodeWords(type, words, members) && DecodeParts(type, words, data, members, ref read);
        mLayer--;
        if (isDecoded)
            return record;
        record.DestroyObj();
        return null;
    }

    private static bool DecodeWords(SpType type, ReadOnlySpan<ushort> words, SpTable members)
    {
        int tag = 0;
        foreach (ushort word in words)
        {
            if (word == 0)
                tag++;
            else if ((word & 1) != 0)
                tag += (word + 1) / 2;
            else if (!DecodeInline(type.GetFieldByTag(tag++), word / 2 - 1, members))
                return false;
        }

        return true;
    }

    private static bool DecodeInline(SpField? field, int value, SpTable members)
    {
        if (field is null || field.IsTable || !field.CheckAndUpdate())
            return false;
        switch (field.Kind)
        {
            case SpValueKind.Integer:
                members.AddNamed(field.Name).Start(ArgType.Int, value);
                return true;
            case SpValueKind.Boolean:
                members.AddNamed(field.Name).Start(ArgType.Boolean, value != 0 ? 1 : 0);
                return true;
            default:
                return false;
        }
    }

    private bool DecodeParts(
        SpType type, ReadOnlySpan<ushort> words, ReadOnlySpan<byte> data, SpTable members, ref int read)
    {
        int position = read;
        int tag = 0;
        foreach (ushort word in words)
        {
            if (word != 0)
            {
                tag += (word & 1) != 0 ? (word + 1) / 2 : 1;
                continue;
            }

            if (type.GetFieldByTag(tag++) is not { } field)
                return false;
            if (field.IsInteger && position + WIDE_PART <= data.Length &&
                BinaryPrimitives.ReadInt32LittleEndian(data[position..]) == sizeof(long))
            {
                // Most parts are such.
                long number = BinaryPrimitives.ReadInt64LittleEndian(data[(position + LENGTH)..]);
                members.AddNamed(field.Name).Start(ArgType.Long, number);
                position += WIDE_PART;
                continue;
            }

            if (!TryTakePart(data, ref position, out ReadOnlySpan<byte> part))
                return false;
            // What is of an undeclared type can only be passed over.
            if (field.CheckAndUpdate() && !DecodePart(field, part, members))
                return false;
        }

        read = position;
        return true;
    }

    private static bool TryTakePart(ReadOnlySpan<byte> data, ref int read, out ReadOnlySpan<byte> part)
    {
        part = default;
        int start = read + LENGTH;
        if (start > data.Length)
            return false;
        int length = BinaryPrimitives.ReadInt32LittleEndian(data[read..]);
        if ((uint)length > (uint)(data.Length - start))
            return false;
        part = data.Slice(start, length);
        read = start + length;
        return true;
    }

    private bool DecodePart(SpField field, ReadOnlySpan<byte> part, SpTable members)
    {
        if (field.IsTable)
            return DecodeArray(field, part, members);
        switch (field.Kind)
        {
            case SpValueKind.Integer when part.Length == sizeof(long):
                members.AddNamed(field.Name).Start(ArgType.Long, BinaryPrimitives.ReadInt64LittleEndian(part));
                return true;
            case SpValueKind.Integer when part.Length == sizeof(int):
                members.AddNamed(field.Name).Start(ArgType.Int, BinaryPrimitives.ReadInt32LittleEndian(part));
                return true;
            case SpValueKind.Text:
                members.HoldsObjects |= members.AddNamed(field.Name).Start(mTexts.Get(part));
                return true;
            case SpValueKind.Record:
                // A malformed record leaves none behind; the rest is still good.
                members.HoldsObjects = true;
                members.AddNamed(field.Name).Start(DecodeRecord(field.Type!, part, out _));
                return true;
            default:
                return false;
        }
    }

    private bool DecodeArray(SpField field, ReadOnlySpan<byte> part, SpTable members)
    {
        if (part.IsEmpty || field.Kind == SpValueKind.Integer && part[0] == 0)
            return true;
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        members.HoldsObjects = true;
        members.AddNamed(field.Name).Start(array);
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
        for (int at = 1; at + size <= part.Length; at += size)
        {
            if (size == sizeof(long))
                elements.AddElement().Start(ArgType.Long, BinaryPrimitives.ReadInt64LittleEndian(part[at..]));
            else
                elements.AddElement().Start(ArgType.Int, BinaryPrimitives.ReadInt32LittleEndian(part[at..]));
        }

        return true;
    }

    private static bool DecodeBooleans(ReadOnlySpan<byte> part, SpTable elements)
    {
        foreach (byte element in part)
            elements.AddElement().Start(ArgType.Boolean, element != 0 ? 1 : 0);
        return true;
    }

    private bool DecodeElements(SpField field, ReadOnlySpan<byte> part, SpTable elements)
    {
        elements.HoldsObjects = true;
        for (int read = 0; read < part.Length;)
        {
            if (!TryTakePart(part, ref read, out ReadOnlySpan<byte> element))
                return false;
            if (field.Kind == SpValueKind.Text)
                elements.AddElement().Start(mTexts.Get(element));
            else if (field.KeyName is null)
                elements.AddElement().Start(DecodeRecord(field.Type!, element, out _));
            else
                Log.Warning("sproto error: " + field.KeyName);
        }

        return true;
    }
}
