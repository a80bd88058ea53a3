using System.Globalization;
using System.Text.RegularExpressions;

namespace Kestrun;

/// <summary>
/// Reads schema texts line by line. Malformed field lines are passed over; a tag that is no number ends the reading.
/// </summary>
public sealed partial class SpProtoParser(SpTypeManager listener)
{
    private const string ARRAY_MARK = "*";

    private static readonly char[] sDelimiters = ['{', '}', '\n'];
    private static readonly char[] sSpace = [' ', '\t', '\n'];

    private SpProtocol? mCurrentProtocol;
    private SpType? mCurrentType;
    /// <summary>The type around the current one. There is no third level.</summary>
    private SpType? mLastType;

    public void Parse(string text)
    {
        mCurrentProtocol = null;
        mCurrentType = null;
        mLastType = null;
        text = PreProcess(text);
        int start = 0;
        for (int at; (at = text.IndexOfAny(sDelimiters, start)) >= 0; start = at + 1)
            Scan(text[at], text[start..at]);
    }

    private static string PreProcess(string text) => Comment().Replace(text, "")
        .Replace("\r", "")
        .Trim()
        .Replace("\n\n\n", "\n")
        .Replace("\n\n", "\n")
        .Replace('\t', ' ');

    private void Scan(char delimiter, string segment)
    {
        switch (delimiter)
        {
            case '\n':
                if (NewField(segment) is { } field)
                    mCurrentType?.AddField(field);
                break;
            case '{':
                Open(segment.Trim());
                break;
            default:
                Close();
                break;
        }
    }

    private void Open(string header)
    {
        if (header.Length == 0)
            throw new FormatException("a block has no name on the line of its '{'");
        if (IsProtocol(header))
        {
            mCurrentProtocol = NewProtocol(header);
            return;
        }

        mLastType = mCurrentType;
        mCurrentType = NewType(header);
    }

    private void Close()
    {
        if (mCurrentType is not null)
        {
            listener.OnNewType(mCurrentType);
            mCurrentProtocol?.AddType(mCurrentType);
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

    private static SpProtocol? NewProtocol(string header) => header.Split(sSpace) is [var name, var tag]
        ? new SpProtocol(name, int.Parse(tag, CultureInfo.InvariantCulture))
        : null;

    /// <summary>A name with a dot before it stands for itself; any other belongs to what is around it.</summary>
    private SpType NewType(string header)
    {
        if (header.StartsWith('.'))
            return new SpType(header[1..]);
        if (mLastType is not null)
            header = $"{mLastType.Name}.{header}";
        if (mCurrentProtocol is not null)
            header = $"{mCurrentProtocol.Name}.{header}";
        return new SpType(header);
    }

    private SpField? NewField(string line)
    {
        if (Separators().Replace(line, " ").Trim().Split(' ') is not [var name, var tag, var type])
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
    private static partial Regex Comment();

    [GeneratedRegex(@"[\s:]+")]
    private static partial Regex Separators();
}
