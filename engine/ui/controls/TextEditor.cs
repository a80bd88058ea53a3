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

    public void MoveTo(int index, bool selecting)
    {
        Caret = Math.Clamp(index, 0, Text.Length);
        if (Caret > 0 && Caret < Text.Length && char.IsLowSurrogate(Text[Caret]))
            Caret--;
        if (!selecting)
            Anchor = Caret;
    }

    /// <summary>
    /// Moves the caret by a character or a word. If text is selected, a step by a character only ends the selection and
    /// places the caret at its start or its end.
    /// </summary>
    public void MoveCaret(int direction, bool word, bool selecting)
    {
        if (!selecting && Caret != Anchor && !word)
            MoveTo(direction < 0 ? Start : End, false);
        else
            MoveTo(FindNextPosition(direction, word), selecting);
    }

    public void SelectAll() => (Anchor, Caret) = (0, Text.Length);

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
        string rest = Text.Remove(Start, End - Start);
        int at = Start;
        foreach (char c in text)
        {
            char added = c == '\n' && !Multiline ? ' ' : c;
            if (!IsAllowed(added, at, rest) || (Limit > 0 && rest.Length >= Limit))
                continue;
            rest = rest.Insert(at++, added.ToString());
        }
        // The limit may have cut a surrogate pair. Then remove its first half too.
        if (at > 0 && char.IsHighSurrogate(rest[at - 1]) && (at == rest.Length || !char.IsLowSurrogate(rest[at])))
            rest = rest.Remove(--at, 1);
        Text = rest;
        Caret = Anchor = at;
    }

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
        int at = Caret;
        if (word)
            return direction < 0 ? FindWordStart(at) : FindNextWord(at);
        at = Math.Clamp(at + direction, 0, Text.Length);
        return at > 0 && at < Text.Length && char.IsLowSurrogate(Text[at]) ? at + direction : at;
    }

    private int FindWordStart(int at)
    {
        while (at > 0 && !IsWordCharacter(Text[at - 1]))
            at--;
        while (at > 0 && IsWordCharacter(Text[at - 1]))
            at--;
        return at;
    }

    private int FindNextWord(int at)
    {
        while (at < Text.Length && IsWordCharacter(Text[at]))
            at++;
        while (at < Text.Length && !IsWordCharacter(Text[at]))
            at++;
        return at;
    }

    private bool IsAllowed(char c, int at, string text) => Kind switch
    {
        InputKind.Integer => char.IsAsciiDigit(c) || IsSign(c, at, text),
        InputKind.Decimal => char.IsAsciiDigit(c) || IsSign(c, at, text) || (c == '.' && !text.Contains('.')),
        _ => c == '\n' || !char.IsControl(c),
    };

    private static bool IsSign(char c, int at, string text) => c == '-' && at == 0 && !text.StartsWith('-');
}
