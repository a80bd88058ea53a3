using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Kestrun.SpObject;

namespace Kestrun;

/// <content>Encodes messages. <see cref="SpCodec"/> explains their words.</content>
public partial class SpCodec
{
    /// <summary>The largest integer that a word can contain itself.</summary>
    internal const long MAX_INLINE_VALUE = 32766;
    /// <summary>The size of a part that contains a 64-bit number, with the length before it.</summary>
    private const int LONG_PART_SIZE = LENGTH_SIZE + sizeof(long);

    private bool EncodeRecord(SpType type, in SpValue value, ref SpWriter writer)
    {
        if (value.Kind != ArgType.Table || mTypeManager.IsBuildinType(type) || mLayer == MAX_DEPTH)
            return false;
        mLayer++;
        bool isEncoded = EncodeFields(type, value.Table, ref writer);
        mLayer--;
        return isEncoded;
    }

    /// <summary>
    /// Writes a record in one pass. A record begins with one word for each field, followed by the parts, which contain
    /// the longer values. The method leaves space for the maximum number of words. If the record needs fewer, the parts
    /// are moved forward at the end. If the buffer is too small for that space, the words are counted first.
    /// </summary>
    private bool EncodeFields(SpType type, SpTable table, ref SpWriter writer)
    {
        int start = writer.Position;
        // The positions at which the next word and the next part are written.
        int word = start + WORD_SIZE;
        int wordCount = writer.CountsWordsFirst ? CountFieldWords(type, table) : type.MaxWords;
        int firstPart = word + wordCount * WORD_SIZE;
        int part = firstPart;

        int previousTag = -1;
        int nextIndex = 0;
        ReadOnlySpan<SpMember> members = table.Members;
        ReadOnlySpan<SpMember> named = table.HasStoredNames ? members : [];
        Span<byte> buffer = writer.Buffer;
        foreach (SpField field in type.OrderedFields)
        {
            // Members were usually added in the order of the fields, so try the next one before searching.
            bool isNextMember = nextIndex < named.Length && ReferenceEquals(named[nextIndex].Name, field.Name);
            int index = isNextMember ? nextIndex : table.FindIndex(field.Name);
            if (index < 0)
                continue;
            nextIndex = index + 1;

            // Most values are 64-bit numbers or small numbers without a gap before them. Write these directly.
            bool hasGap = field.Tag != previousTag + 1;
            if (!hasGap && field.IsInteger && part + LONG_PART_SIZE <= buffer.Length && members[index].TryGetLong(out long number))
            {
                WriteLongField(buffer, word, part, number);
                previousTag++;
                word += WORD_SIZE;
                part += LONG_PART_SIZE;
                continue;
            }
            if (!hasGap && !field.IsTable && firstPart <= buffer.Length && members[index].TryGetWord(field.Kind, out short inlineValue))
            {
                WriteUnchecked(buffer, word, inlineValue);
                previousTag++;
                word += WORD_SIZE;
                continue;
            }

            // All other values.
            writer.Position = part;
            int skippedTags = field.Tag - previousTag - 1;
            int nextWord = EncodeField(field, members[index].Value, word, skippedTags, ref writer);
            if (nextWord < 0)
                return false;
            bool isLeftOut = nextWord == word;
            if (isLeftOut)
                continue;
            previousTag = field.Tag;
            word = nextWord;
            part = writer.Position;
        }

        int writtenWords = (word - start) / WORD_SIZE - 1;
        writer.WriteAt(start, (short)writtenWords);
        writer.Position = part;
        // The words may have needed less space than was left for them.
        writer.CloseGap(gapStart: word, gapEnd: firstPart);
        return true;
    }

    /// <summary>
    /// Writes the word and the part of a 64-bit number. The caller has checked that the part fits into the buffer. The words
    /// are before the parts, so the word fits, too.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static void WriteLongField(Span<byte> buffer, int word, int part, long number)
    {
        const short VALUE_IS_IN_PART = 0;
        WriteUnchecked(buffer, word, VALUE_IS_IN_PART);
        WriteUnchecked(buffer, part, sizeof(long));
        WriteUnchecked(buffer, part + LENGTH_SIZE, number);
    }

    /// <summary>Writes a number without checking the position. This is faster, and the caller has already checked it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static void WriteUnchecked<T>(Span<byte> buffer, int position, T number) where T : unmanaged =>
        Unsafe.WriteUnaligned(ref Unsafe.Add(ref MemoryMarshal.GetReference(buffer), position), number);

    /// <summary>
    /// Returns how many words a record needs: one for each field that it contains, and one for each gap between their
    /// tags.
    /// </summary>
    private static int CountFieldWords(SpType type, SpTable table)
    {
        int count = 0;
        int previousTag = -1;
        foreach (SpField field in type.OrderedFields)
        {
            int index = table.FindIndex(field.Name);
            if (index < 0 || !MatchesKind(field, table[index].Value.Kind))
                continue;
            // A word of its own says how many tags before this field have no value.
            bool hasGap = field.Tag > previousTag + 1;
            if (hasGap)
                count++;
            count++;
            previousTag = field.Tag;
        }

        return count;
    }

    /// <summary>Encodes one field.</summary>
    /// <param name="word">The position for the field's word.</param>
    /// <param name="skipped">The number of tags between the last field and this one.</param>
    /// <returns>
    /// The position of the next word; the same position if the value is left out; negative after a failure.
    /// </returns>
    [MethodImpl(MethodImplOptions.NoInlining)]
    private int EncodeField(SpField field, in SpValue value, int word, int skipped, ref SpWriter writer)
    {
        // Texts without a gap before them are the most frequent values here, so write them without further checks.
        if (value.Kind == ArgType.String && field.Kind == SpValueKind.Text && skipped == 0 && !field.IsTable)
        {
            writer.WriteAt(word, 0);
            writer.Write(value.Text);
            return word + WORD_SIZE;
        }

        // Leave out a value that doesn't fit the schema.
        if (!MatchesKind(field, value.Kind))
            return word;
        // A message must contain its fields in the order of their tags.
        if (skipped < 0)
            return -1;
        if (skipped > 0)
        {
            // An odd number n says that (n + 1) / 2 tags have no value.
            writer.WriteAt(word, (short)(2 * skipped - 1));
            word += WORD_SIZE;
        }

        // The word 0 says that the value is in a part behind the words. Any other even number n contains a value itself,
        // which is n / 2 − 1.
        bool isInline = IsInline(field, value);
        writer.WriteAt(word, isInline ? (short)((value.Number + 1) * 2) : (short)0);
        bool isEncoded = isInline || EncodePart(field, value, ref writer);
        return isEncoded ? word + WORD_SIZE : -1;
    }

    private static bool IsInline(SpField field, in SpValue value) =>
        !field.IsTable &&
        (value.Kind == ArgType.Boolean || value.Kind == ArgType.Int && (ulong)value.Number <= MAX_INLINE_VALUE);

    private bool EncodePart(SpField field, in SpValue value, ref SpWriter writer)
    {
        if (field.IsTable)
            return EncodeArray(field, value, ref writer);
        switch (value.Kind)
        {
            case ArgType.Int:
                writer.Write(sizeof(int));
                writer.Write((int)value.Number);
                return true;
            case ArgType.Long:
                writer.Write(sizeof(long));
                writer.Write(value.Number);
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
        // Leave space for the length.
        writer.Write(0);
        bool isEncoded = EncodeRecord(type, value, ref writer);
        writer.WriteLength(start);
        return isEncoded;
    }

    private bool EncodeArray(SpField field, in SpValue value, ref SpWriter writer)
    {
        // MatchesKind also accepts a single value of the elements' type, which can't be encoded as an array. A truth value
        // ends the encoding without an exception.
        if (value.Kind == ArgType.Boolean)
            return false;
        if (value.Kind != ArgType.Table)
            throw CreateTypeError(field, value);

        SpTable elements = value.Table;
        int start = writer.Position;
        // Leave space for the length.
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

        writer.WriteLength(start);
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
                // Integers don't get here: EncodeIntegers writes them.
                throw CreateTypeError(field, element);
        }
    }

    /// <summary>Encodes an array of integers. All elements get the size that the widest one needs.</summary>
    private static void EncodeIntegers(SpField field, SpTable elements, ref SpWriter writer)
    {
        bool isWide = false;
        for (int i = 0; i < elements.Count; i++)
        {
            SpValue element = elements[i].Value;
            if (element.Kind is not (ArgType.Int or ArgType.Long))
                throw CreateTypeError(field, element);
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

    private static InvalidCastException CreateTypeError(SpField field, in SpValue value) =>
        new($"the array {field.Name} of type {field.TypeName} was given a value of kind {value.Kind}");
}
