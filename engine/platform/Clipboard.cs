using Raylib_cs;

namespace Engine;

/// <summary>The text that programs hand to one another; without a window only this one sees it.</summary>
public static class Clipboard
{
    private static string mText = "";

    public static string Text
    {
        get => Window.IsOpen ? Raylib.GetClipboardText_() ?? "" : mText;
        set
        {
            mText = value;
            if (Window.IsOpen)
                Raylib.SetClipboardText(value);
        }
    }
}
