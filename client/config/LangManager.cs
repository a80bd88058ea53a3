using System.Globalization;

namespace Kestrun;

/// <summary>Turns message codes into the texts of the current language.</summary>
public class LangManager : KxSingleton<LangManager>
{
    private const string FOLDER = "Config/Msg";
    private const string COMMENT_KEY = "--";
    private const string UNKNOWN_CODE = "unknown message code: #{0}";

    private readonly Dictionary<int, string> mHints = [];

    /// <summary>True if any texts are loaded for the current language.</summary>
    public bool HasTexts => mHints.Count > 0;

    [Given] public void DoLoad() => LoadAllHint();

    [Given] public void ReLoad() => LoadAllHint();

    /// <summary>Reloads the message files. If two texts have the same code, the first one is kept.</summary>
    public void LoadAllHint()
    {
        mHints.Clear();
        // A game with only one language has its message files directly in this folder.
        string folder = GlobalConstant.LANG_ID == "" ? FOLDER : $"{FOLDER}/{GlobalConstant.LANG_ID}";
        foreach (string name in ResourceDefine.hintDefines)
        {
            if (JsonHelper.GetJsonData($"{folder}/{name}.txt", bNeedCache: false) is { } texts)
                AddHints(texts);
            else
                LogHelper.Warning("load hint file error: " + name);
        }

        // A button keeps its old text if the new language has none for it.
        MessagePanel.ButtonTexts oldTexts = MessagePanel.defaultTexts;
        MessagePanel.defaultTexts = new MessagePanel.ButtonTexts(
            mHints.GetValueOrDefault(MessageCode.COMMON_CONFIRM, oldTexts.Confirm),
            mHints.GetValueOrDefault(MessageCode.COMMON_CANCEL, oldTexts.Cancel),
            mHints.GetValueOrDefault(MessageCode.COMMON_RETRY, oldTexts.Retry),
            mHints.GetValueOrDefault(MessageCode.COMMON_QUIT, oldTexts.Quit));
    }

    public string GetText(int msgCode) => mHints.GetValueOrDefault(msgCode) ?? GetUnknownText(msgCode);

    /// <summary>Returns the text of a message code, with {0}, {1} and so on replaced by the arguments.</summary>
    public string GetTextFormat(int msgCode, params object?[] args) => mHints.TryGetValue(msgCode, out string? text)
        ? string.Format(CultureInfo.InvariantCulture, text, args)
        : GetUnknownText(msgCode);

    [Given] public bool IsSucc(int msgCode) => msgCode == MessageCode.SUCCESS;

    private static string GetUnknownText(int msgCode) => string.Format(CultureInfo.InvariantCulture, UNKNOWN_CODE, msgCode);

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
                throw new FormatException($"the value of message {key} isn't a text");
            if (!mHints.TryAdd(code, text.ToString()))
                LogHelper.Warning("repeat message code: " + key);
        }
    }
}
