using System.Globalization;
using System.Text.RegularExpressions;

namespace Kestrun;

/// <summary>
/// Reads the text of a schema line by line. Malformed field lines are skipped; a tag that isn't a number causes an
/// exception.
/// </summary>
public sealed partial class SpProtoParser(SpTypeManager listener)
{
    private const string ARRAY_MARK = "*";

    private static readonly char[] sDelimiters = ['{', '}', '\n'];
    private static readonly char[] sSpace = [' ', '\t', '\n'];

    private SpProtocol? mCurrentProtocol;
    private SpType? mCurrentType;
    /// <summary>The type that contains the current one. Types can't be nested more deeply.</summary>
    private SpType? mLastType;

    public void Parse(string text)
    {
        mCurrentProtocol = null;
        mCurrentType = null;
        mLastType = null;
        text = PreProcess(text);
        int start = 0;
        int end = text.IndexOfAny(sDelimiters);
        while (end >= 0)
        {
            Scan(text[end], text[start..end]);
            start = end + 1;
            end = text.IndexOfAny(sDelimiters, start);
        }
    }

    private static string PreProcess(string text) => CommentPattern().Replace(text, "")
        .Replace("\r", "")
        .Trim()
        .Replace('\t', ' ');

    /// <param name="segment">The text before the delimiter.</param>
    private void Scan(char delimiter, string segment)
    {
        switch (delimiter)
        {
            case '\n':
                if (NewField(segment) is { } field)
                    mCurrentType?.AddField(field);
                break;
            case '{':
                OpenBlock(segment.Trim());
                break;
            default:
                CloseBlock();
                break;
        }
    }

    private void OpenBlock(string header)
    {
        if (header.Length == 0)
            throw new FormatException("the name of a block must be on the same line as its '{'");
        if (IsProtocol(header))
        {
            mCurrentProtocol = NewProtocol(header);
            return;
        }

        // If the new type is inside another one, CloseBlock returns to that type.
        mLastType = mCurrentType;
        mCurrentType = NewType(header);
    }

    private void CloseBlock()
    {
        if (mCurrentType is not null)
        {
            listener.OnNewType(mCurrentType);
            mCurrentProtocol?.AddType(mCurrentType);
            // Return to the type around this one. That type isn't inside another one itself.
            mCurrentType = mLastType;
            mLastType = null;
        }
        else if (mCurrentProtocol is not null)
        {
            listener.OnNewProtocol(mCurrentProtocol);
            mCurrentProtocol = null;
        }
    }

    private static bool IsProtocol(string header) => header.IndexOfAny(sSpace) >= 0;

    /// <summary>Returns null if the header doesn't consist of a name and a tag.</summary>
    private static SpProtocol? NewProtocol(string header)
    {
        if (header.Split(sSpace) is not [var name, var tag])
            return null;
        return new SpProtocol(name, int.Parse(tag, CultureInfo.InvariantCulture));
    }

    /// <summary>
    /// Creates a type. A name that begins with a dot is already complete. All other names get the name of the
    /// surrounding block as a prefix.
    /// </summary>
    private SpType NewType(string header)
    {
        if (header.StartsWith('.'))
            return new SpType(header[1..]);
        SpType? surroundingType = mLastType;
        if (surroundingType is not null)
            header = $"{surroundingType.Name}.{header}";
        if (mCurrentProtocol is not null)
            header = $"{mCurrentProtocol.Name}.{header}";
        return new SpType(header);
    }

    /// <summary>Returns null if the line doesn't consist of a name, a tag and a type.</summary>
    private SpField? NewField(string line)
    {
        string[] parts = SeparatorPattern().Replace(line, " ").Trim().Split(' ');
        if (parts is not [var name, var tag, var type])
            return null;

        bool isArray = type.StartsWith(ARRAY_MARK, StringComparison.Ordinal);
        string? key = null;
        if (isArray)
        {
            type = type[ARRAY_MARK.Length..];
            int open = type.IndexOf('(');
            int close = type.IndexOf(')');
            if (open > 0 && close > open)
            {
                key = type[(open + 1)..close];
                type = type[..open];
            }
        }

        return new SpField(listener, name, short.Parse(tag, CultureInfo.InvariantCulture), type, isArray, key);
    }

    [GeneratedRegex("#(.*)")]
    private static partial Regex CommentPattern();

    [GeneratedRegex(@"[\s:]+")]
    private static partial Regex SeparatorPattern();
}
