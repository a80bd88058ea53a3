using System.Text;
using System.Text.RegularExpressions;
using Engine;

namespace Kestrun.UI;

/// <summary>Converts the tags in the text to those of the engine, and stores the positions of links and images.</summary>
public sealed partial class KxLinkText
{
    /// <summary>
    /// The options of all regular expressions for the tags. NonBacktracking is needed because players can write any
    /// text: it limits the time for a match, which would otherwise grow much faster than the length of the text.
    /// </summary>
    private const RegexOptions OPTIONS =
        RegexOptions.Singleline | RegexOptions.CultureInvariant | RegexOptions.NonBacktracking;

    /// <summary>An image between the words. The first group is its name.</summary>
    private static readonly Regex sSpriteTagRegex =
        new(@"<quad name=(.+?) size=(\d*\.?\d+%?) width=(\d*\.?\d+%?) />", OPTIONS);

    /// <summary>
    /// Either a text with a link, with the groups 1 (colour), 2 (data) and 3 (text), or an image with a link, with the
    /// groups 4 (name), 5 (size), 6 (width) and 7 (data).
    /// </summary>
    private static readonly Regex mLinkTagRegex = new(
        @"<a color=([a-zA-Z]+|#[a-fA-F0-9]+) data=(.+?)>(.*?)</a>"
        + @"|<quadA name=(.+?) size=(\d*\.?\d+%?) width=(\d*\.?\d+%?) data=(.+?)/>", OPTIONS);

    private static readonly StringBuilder sTextBuilder = new();

    private readonly List<LinkInfo> mLinkInfos = [];
    private readonly List<SpriteTagInfor> mListTagInfor = [];
    private string mTextParsed = "";
    private string mLastValue = "";

    /// <summary>
    /// Parses a sample text in advance, because the first use of a regular expression takes much longer than later ones.
    /// </summary>
    public static void WarmUp()
    {
        _ = mLinkTagRegex.Count("<a color=red data=a>a</a>");
        _ = sSpriteTagRegex.Count("<quad name=a size=1 width=1 />");
    }

    private void ParseText()
    {
        string text = Value;
        if (text == mLastValue)
            return;
        mLastValue = text;
        mTextParsed = text;
        mLinkInfos.Clear();
        mListTagInfor.Clear();
        if (!text.Contains('<'))
            return;

        sTextBuilder.Clear();
        int position = 0;
        foreach (Match match in mLinkTagRegex.Matches(text))
        {
            sTextBuilder.Append(text, position, match.Index - position);
            GroupCollection groups = match.Groups;
            bool isTextLink = groups[1].Success;
            if (isTextLink)
                AddLink(color: groups[1].ValueSpan, text: groups[3].ValueSpan, data: groups[2].Value);
            else
                AddSpriteLink(name: groups[4].ValueSpan, size: groups[5].ValueSpan, width: groups[6].ValueSpan, data: groups[7].Value);
            position = match.Index + match.Length;
        }
        sTextBuilder.Append(text, position, text.Length - position);
        mTextParsed = sTextBuilder.ToString();

        foreach (Match match in sSpriteTagRegex.Matches(mTextParsed))
            mListTagInfor.Add(new(match.Groups[1].Value, match.Index));
    }

    private void AddLink(ReadOnlySpan<char> color, ReadOnlySpan<char> text, string data)
    {
        sTextBuilder.Append($"<color={color}>");
        int start = sTextBuilder.Length;
        sTextBuilder.Append(text);
        mLinkInfos.Add(new(start, sTextBuilder.Length, data));
        sTextBuilder.Append("</color>");
    }

    private void AddSpriteLink(ReadOnlySpan<char> name, ReadOnlySpan<char> size, ReadOnlySpan<char> width, string data)
    {
        int start = sTextBuilder.Length;
        sTextBuilder.Append($"<quad name={name} size={size} width={width} />");
        mLinkInfos.Add(new(start, sTextBuilder.Length, data));
    }

    /// <summary>A link and the range of characters that it covers.</summary>
    public sealed class LinkInfo(int start, int end, string data)
    {
        /// <summary>The first and last vertex of the link in the generated text.</summary>
        public int startIndex = start * CORNERS, endIndex = end * CORNERS - 1;
        public string data = data;
        public List<Rect> boxes = [];
    }

    /// <summary>The tag of an image, and the index of its first character.</summary>
    private readonly record struct SpriteTagInfor(string name, int index);
}
