using static Kestrun.SpObject;

namespace Kestrun;

/// <content>Writing.</content>
public partial class SpCodec
{
    private const long MOST_INLINE = 32766;

    /// <summary>Fields of the records being written whose values follow the words, and their members' places.</summary>
    private (SpField Field, int Place)[] mParts = new (SpField, int)[32];
    private int mPartCount;

    private bool EncodeRecord(SpType type, SpValue value, ref SpWriter writer)
    {
        if (value.Kind != ArgType.Table || mTypeManager.IsBuildinType(type) || mLayer == DEEPEST)
            return false;
        mLayer++;
        int firstPart = mPartCount;
        bool isEncoded = EncodeWords(type, value.Table, ref writer) && EncodeParts(firstPart, value.Table, ref writer);
        mPartCount = firstPart;
        mLayer--;
        return isEncoded;
    }

    private bool EncodeWords(SpType type, SpTable members, ref SpWriter writer)
    {
        int start = writer.Position;
        writer.Write((short)0);
        int last = -1;
        int guess = 0;
        foreach (SpField field in type.InOrder)
        {
            int place = members.Find(field.Name, guess);
            if (place < 0)
                continue;
            SpValue value = members[place].Value;
            if (!Matches(field, value.Kind))
                continue;

            guess = place + 1;
            // Readers count the tags upwards.
            if (field.Tag <= last)
                return false;
            if (field.Tag > last + 1)
                writer.Write((short)(2 * (field.Tag - last - 1) - 1));
            last = field.Tag;
            writer.Write(ToWord(field, value));
            if (!IsInline(field, value))
                AddPart(field, place);
        }

        writer.WriteAt(start, (short)((writer.Position - start) / WORD - 1));
        return true;
    }

    private static bool IsInline(SpField field, in SpValue value) =>
        !field.IsTable && (value.Kind == ArgType.Boolean || value.Kind == ArgType.Int && (ulong)value.Number <= MOST_INLINE);

    private static short ToWord(SpField field, in SpValue value) =>
        IsInline(field, value) ? (short)((value.Number + 1) * 2) : (short)0;

    private void AddPart(SpField field, int place)
    {
        if (mPartCount == mParts.Length)
            Array.Resize(ref mParts, 2 * mPartCount);
        mParts[mPartCount++] = (field, place);
    }

    private bool EncodeParts(int first, SpTable members, ref SpWriter writer)
    {
        int end = mPartCount;
        for (int i = first; i < end; i++)
        {
            SpField field = mParts[i].Field;
            if (!EncodePart(field, members[mParts[i].Place].Value, ref writer))
                return false;
        }

        return true;
    }

    private bool EncodePart(SpField field, in SpValue value, ref SpWriter writer)
    {
        if (field.IsTable)
            return EncodeArray(field, value, ref writer);
        switch (value.Kind)
        {
            case ArgType.Long:
                writer.Write(sizeof(long));
                writer.Write(value.Number);
                return true;
            case ArgType.Int:
                writer.Write(sizeof(int));
                writer.Write((int)value.Number);
                return true;
            case ArgType.String:
                writer.Write(value.Text);
                return true;
            default:
                return EncodeNested(field.Type!, value, ref writer);
        }
    }

    private bool EncodeNested(SpType type, in SpValue value, ref SpWriter writer)
    {
        int start = writer.Position;
        writer.Write(0);
        bool isEncoded = EncodeRecord(type, value, ref writer);
        writer.CloseLength(start);
        return isEncoded;
    }

    private bool EncodeArray(SpField field, in SpValue value, ref SpWriter writer)
    {
        if (value.Kind == ArgType.Boolean)
            return false;
        if (value.Kind != ArgType.Table)
            throw Unfit(field, value);

        SpTable elements = value.Table;
        int start = writer.Position;
        writer.Write(0);
        if (field.Kind == SpValueKind.Integer)
            EncodeIntegers(field, elements, ref writer);
        else
        {
            for (int i = 0; i < elements.Count; i++)
            {
                if (!EncodeElement(field, elements[i].Value, ref writer))
                    return false;
            }
        }

        writer.CloseLength(start);
        return true;
    }

    private bool EncodeElement(SpField field, in SpValue element, ref SpWriter writer)
    {
        switch (field.Kind)
        {
            case SpValueKind.Record:
                return EncodeNested(field.Type!, element, ref writer);
            case SpValueKind.Text when element.Kind == ArgType.String:
                writer.Write(element.Text);
                return true;
            case SpValueKind.Boolean when element.Kind == ArgType.Boolean:
                writer.Write((byte)element.Number);
                return true;
            default:
                throw Unfit(field, element);
        }
    }

    /// <summary>All have the size that the widest one needs.</summary>
    private static void EncodeIntegers(SpField field, SpTable elements, ref SpWriter writer)
    {
        bool isWide = false;
        for (int i = 0; i < elements.Count; i++)
        {
            SpValue element = elements[i].Value;
            if (element.Kind is not (ArgType.Int or ArgType.Long))
                throw Unfit(field, element);
            isWide |= element.Kind == ArgType.Long;
        }

        writer.Write((byte)(isWide ? sizeof(long) : sizeof(int)));
        for (int i = 0; i < elements.Count; i++)
        {
            if (isWide)
                writer.Write(elements[i].Value.Number);
            else
                writer.Write((int)elements[i].Value.Number);
        }
    }

    private static InvalidCastException Unfit(SpField field, in SpValue value) =>
        new($"the array {field.Name} of type {field.TypeName} was given a value of kind {value.Kind}");
}
