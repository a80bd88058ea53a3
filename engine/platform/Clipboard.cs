using Raylib_cs;

namespace Engine;

/// <summary>The text in the system's clipboard. Without a window, the text is only visible to this program.</summary>
public static class Clipboard
{
    private static string mText = "";

    public static string Text
    {
        get
        {
            if (!Window.IsOpen)
                return mText;
            return Raylib.GetClipboardText_() ?? "";
        }
        set
        {
            mText = value;
            if (Window.IsOpen)
                Raylib.SetClipboardText(value);
        }
    }
}
