using System.Globalization;

namespace Kestrun;

/// <summary>Turns message codes into the texts of the current language.</summary>
public class LangManager : KxSingleton<LangManager>
{
    private const string FOLDER = "Config/Msg";
    private const string COMMENT_KEY = "--";
    private const string UNKNOWN_CODE = "unknown message code: #{0}";

    private readonly Dictionary<int, string> mHints = [];

    /// <summary>There are some in this language.</summary>
    public bool HasTexts => mHints.Count > 0;

    [Given] public void DoLoad() => LoadAllHint();

    [Given] public void ReLoad() => LoadAllHint();

    /// <summary>Reads the message files anew. Where two have the same code, the earlier text stays.</summary>
    public void LoadAllHint()
    {
        mHints.Clear();
        // A game of one language has the files in the folder itself.
        string folder = GlobalConstant.LANG_ID == "" ? FOLDER : $"{FOLDER}/{GlobalConstant.LANG_ID}";
        foreach (string name in ResourceDefine.hintDefines)
        {
            if (JsonHelper.GetJsonData($"{folder}/{name}.txt", false) is { } texts)
                AddHints(texts);
            else
                LogHelper.Warning("load hint file error: " + name);
        }
        MessagePanel.Words usual = MessagePanel.words;
        MessagePanel.words = new MessagePanel.Words(
            mHints.GetValueOrDefault(MessageCode.COMMON_CONFIRM, usual.Confirm),
            mHints.GetValueOrDefault(MessageCode.COMMON_CANCEL, usual.Cancel),
            mHints.GetValueOrDefault(MessageCode.COMMON_RETRY, usual.Retry),
            mHints.GetValueOrDefault(MessageCode.COMMON_QUIT, usual.Quit));
    }

    public string GetText(int msgCode) => mHints.GetValueOrDefault(msgCode) ?? Unknown(msgCode);

    /// <summary>The text with the arguments in the places of {0}, {1} and so on.</summary>
    public string GetTextFormat(int msgCode, params object?[] args) => mHints.TryGetValue(msgCode, out string? text)
        ? string.Format(CultureInfo.InvariantCulture, text, args)
        : Unknown(msgCode);

    [Given] public bool IsSucc(int msgCode) => msgCode == MessageCode.SUCCESS;

    private static string Unknown(int msgCode) => string.Format(CultureInfo.InvariantCulture, UNKNOWN_CODE, msgCode);

    private void AddHints(JsonValue texts)
    {
        foreach (var (key, text) in texts.Members)
        {
            if (key == COMMENT_KEY)
                continue;
            int code = int.Parse(key, NumberStyles.None, CultureInfo.InvariantCulture);
            if (code == 0)
                continue;
            if (text is not { Kind: JsonKind.String })
                throw new FormatException($"the text of message {key} isn't a text");
            if (!mHints.TryAdd(code, text.ToString()))
                LogHelper.Warning("repeat message code: " + key);
        }
    }
}
