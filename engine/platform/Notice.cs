using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Shows messages to the player while there is no window, or if none can open.</summary>
public static class Notice
{
    /// <summary>
    /// Writes a text to the terminal. On Windows, programs with a window have no terminal, so a message box shows the
    /// first paragraph.
    /// </summary>
    public static void Show(TextWriter terminal, string text)
    {
        if (!OperatingSystem.IsWindows())
        {
            terminal.WriteLine(text);
            return;
        }
        // Programs with a window have no terminal on Windows, and a message box has room for little text.
        string firstParagraph = text.ReplaceLineEndings("\n").Split("\n\n")[0];
        ShowBox(owner: 0, firstParagraph, App.Name, kind: 0);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode, ExactSpelling = true)]
    private static extern int ShowBox(nint owner, string text, string title, uint kind);
}
