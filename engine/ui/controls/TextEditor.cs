namespace Engine;

/// <summary>A text with a caret and a selection, and the operations for editing it. It doesn't draw anything.</summary>
internal sealed class TextEditor
{
    public string Text { get; private set; } = "";
    public int Caret { get; private set; }
    /// <summary>
    /// The end of the selection that is opposite the caret. If nothing is selected, it is the same as the caret.
    /// </summary>
    public int Anchor { get; private set; }
    public InputKind Kind { get; set; }
    public bool Multiline { get; set; }
    /// <summary>The maximum number of characters; 0 for no limit.</summary>
    public int Limit { get; set; }

    public int Start => Math.Min(Caret, Anchor);
    public int End => Math.Max(Caret, Anchor);
    public string Selected => Text[Start..End];

    /// <summary>Replaces the whole text and places the caret at its end.</summary>
    public void Set(string text)
    {
        Text = "";
        Caret = Anchor = 0;
        Insert(text);
    }

    /// <param name="selecting">
    /// True to select the text between the anchor and the new position, false to end the selection.
    /// </param>
    public void MoveTo(int index, bool selecting)
    {
        Caret = Math.Clamp(index, 0, Text.Length);
        bool isInsideSurrogatePair = Caret > 0 && Caret < Text.Length && char.IsLowSurrogate(Text[Caret]);
        if (isInsideSurrogatePair)
            Caret--;
        if (!selecting)
            Anchor = Caret;
    }

    /// <summary>
    /// Moves the caret by a character or a word. If text is selected, a step by a character only ends the selection and
    /// places the caret at its start or its end.
    /// </summary>
    /// <param name="direction">-1 for back, 1 for forward.</param>
    /// <param name="word">True to move by a word, false to move by a character.</param>
    public void MoveCaret(int direction, bool word, bool selecting)
    {
        if (!selecting && Caret != Anchor && !word)
            MoveTo(direction < 0 ? Start : End, selecting: false);
        else
            MoveTo(FindNextPosition(direction, word), selecting);
    }

    public void SelectAll() => (Anchor, Caret) = (0, Text.Length);

    /// <summary>Selects the word at a position, or a single character if there is no word.</summary>
    public void SelectWord(int index)
    {
        index = Math.Clamp(index, 0, Text.Length);
        int start = index, end = index;
        while (start > 0 && IsWordCharacter(Text[start - 1]))
            start--;
        while (end < Text.Length && IsWordCharacter(Text[end]))
            end++;
        if (start == end && end < Text.Length)
            end++;
        (Anchor, Caret) = (start, end);
    }

    /// <summary>
    /// Replaces the selection with a text. Leaves out characters that aren't allowed and those beyond the limit.
    /// </summary>
    public void Insert(string text)
    {
        string result = Text.Remove(Start, End - Start);
        int index = Start;
        foreach (char c in text)
        {
            char added = c == '\n' && !Multiline ? ' ' : c;
            bool isFull = Limit > 0 && result.Length >= Limit;
            if (isFull || !IsAllowed(added, index, result))
                continue;
            result = result.Insert(index, added.ToString());
            index++;
        }

        // The limit may have cut a surrogate pair. Then remove its first half too.
        bool endsWithHighSurrogate = index > 0 && char.IsHighSurrogate(result[index - 1]);
        if (endsWithHighSurrogate && (index == result.Length || !char.IsLowSurrogate(result[index])))
        {
            index--;
            result = result.Remove(index, 1);
        }
        Text = result;
        Caret = Anchor = index;
    }

    /// <summary>
    /// Deletes the selection. If nothing is selected, deletes a character or a word before the caret (-1) or after it
    /// (1).
    /// </summary>
    public void Delete(int direction, bool word)
    {
        if (Caret == Anchor)
            Caret = FindNextPosition(direction, word);
        int start = Start;
        Text = Text.Remove(start, End - start);
        Caret = Anchor = start;
    }

    private static bool IsWordCharacter(char c) => char.IsLetterOrDigit(c) || c == '_';

    private int FindNextPosition(int direction, bool word)
    {
        if (word)
            return direction < 0 ? FindWordStart(Caret) : FindNextWord(Caret);
        int index = Math.Clamp(Caret + direction, 0, Text.Length);
        bool isInsideSurrogatePair = index > 0 && index < Text.Length && char.IsLowSurrogate(Text[index]);
        return isInsideSurrogatePair ? index + direction : index;
    }

    private int FindWordStart(int index)
    {
        while (index > 0 && !IsWordCharacter(Text[index - 1]))
            index--;
        while (index > 0 && IsWordCharacter(Text[index - 1]))
            index--;
        return index;
    }

    private int FindNextWord(int index)
    {
        while (index < Text.Length && IsWordCharacter(Text[index]))
            index++;
        while (index < Text.Length && !IsWordCharacter(Text[index]))
            index++;
        return index;
    }

    /// <summary>Returns true if a character can be inserted into a text at this index.</summary>
    private bool IsAllowed(char c, int index, string text) => Kind switch
    {
        InputKind.Integer => char.IsAsciiDigit(c) || IsSign(c, index, text),
        InputKind.Decimal => char.IsAsciiDigit(c) || IsSign(c, index, text) || (c == '.' && !text.Contains('.')),
        _ => c == '\n' || !char.IsControl(c),
    };

    private static bool IsSign(char c, int index, string text) => c == '-' && index == 0 && !text.StartsWith('-');
}
